import type { Language, ModelConfig } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

interface MemoryViewProps {
  language: Language;
  models: ModelConfig[];
  onOpenConversation: (id: string) => void;
}

export function MemoryView({ language }: MemoryViewProps) {
  return <Placeholder tab="memory" language={language} />;
}
