import type { Language } from '../../../shared/types/settings';
import { Placeholder } from './Placeholder';

interface InboxViewProps {
  /** The model that sorts the notes; texts are empty when none is selected. */
  aiConfig: { providerId: string; modelId: string; language: Language };
  inboxPath: string;
  language: Language;
}

export function InboxView({ language }: InboxViewProps) {
  return <Placeholder tab="inbox" language={language} />;
}
