import { tryTo } from '../../../../shared/values';

export const LAST_ACTIVE_CONVERSATION_STORAGE_KEY = 'marigrove:last-active-conversation-id';

/** The conversation that the chat opens with; without storage it opens with a new one. */
export const readLastActiveConversationId = (): string | null =>
  tryTo(() => localStorage.getItem(LAST_ACTIVE_CONVERSATION_STORAGE_KEY)) || null;

export function writeLastActiveConversationId(id: string): void {
  tryTo(() => localStorage.setItem(LAST_ACTIVE_CONVERSATION_STORAGE_KEY, id));
}

export function clearLastActiveConversationId(): void {
  tryTo(() => localStorage.removeItem(LAST_ACTIVE_CONVERSATION_STORAGE_KEY));
}
