import { tryTo } from '../../../../shared/values';

export const LAST_ACTIVE_CONVERSATION_STORAGE_KEY = 'marigrove:last-active-conversation-id';
const STARTING_KEY = 'marigrove:is-starting';
const START_MS = 10_000;

/** The conversation that the chat opens with; without storage it opens with a new one. */
export const readLastActiveConversationId = (): string | null =>
  tryTo(() => localStorage.getItem(LAST_ACTIVE_CONVERSATION_STORAGE_KEY)) || null;

export function writeLastActiveConversationId(id: string): void {
  tryTo(() => localStorage.setItem(LAST_ACTIVE_CONVERSATION_STORAGE_KEY, id));
}

export function clearLastActiveConversationId(): void {
  tryTo(() => localStorage.removeItem(LAST_ACTIVE_CONVERSATION_STORAGE_KEY));
}

/**
 * Forgets the last conversation when the window has stopped within ten seconds of its last start: it could stop it again.
 * Call this once a page, before the chat opens. The browser writes its storage up to a minute late, so a power cut in the
 * first minute can count, too.
 */
export function watchStart(): void {
  if (tryTo(() => localStorage.getItem(STARTING_KEY))) clearLastActiveConversationId();
  tryTo(() => localStorage.setItem(STARTING_KEY, 'true'));
  const forget = () => tryTo(() => localStorage.removeItem(STARTING_KEY));
  setTimeout(forget, START_MS); // a stopped window runs no timer, and does not notice that it is closed
  window.addEventListener('pagehide', forget);
}
