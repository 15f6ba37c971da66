import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

export function SkillsView({ language }: { language: Language }) {
  return <Placeholder tab="skills" language={language} />;
}
