import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

export function ToolsView({ language }: { language: Language }) {
  return <Placeholder tab="tools" language={language} />;
}
