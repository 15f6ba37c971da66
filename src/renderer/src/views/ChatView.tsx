import type { Language, ModelConfig, ProviderConfig } from '../../../shared/types/settings';
import type { AIService } from '../services/AIService';
import { Placeholder } from './Placeholder';

export interface ChatViewProps {
  aiService: AIService;
  models: ModelConfig[];
  providers: ProviderConfig[];
  /** Empty when there is no model. */
  selectedModelId: string;
  defaultModelId: string;
  onSelectModel: (id: string) => void;
  onOpenSettings: () => void;
  language: Language;
  /** A conversation that another view wants to see here; the view switches to it and says so. */
  pendingSwitchConversationId: string | null;
  onSwitchConversationConsumed: () => void;
  conversationPreviewLines: number;
}

export function ChatView({ language }: ChatViewProps) {
  return <Placeholder tab="chat" language={language} />;
}
