import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

export function AgentView({ language }: { language: Language }) {
  return <Placeholder tab="agent" language={language} />;
}
