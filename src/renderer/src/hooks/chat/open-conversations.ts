import { create } from 'zustand';

import type { ChatStatus } from '../../../../shared/types/chat';
import type { CompactResult } from '../../../../shared/types/compaction';
import type { ChatMessage } from '../../../../shared/types/messages';

const NEW_CONVERSATION_TITLE = '新对话';

export interface OpenConversation {
  title: string;
  messages: ChatMessage[];
  status: ChatStatus;
  /** The message ids of the answers that are still streaming, including stopped ones that have not ended yet. */
  pendingRuns: readonly string[];
  /** Stale: another run, such as that of a chat app, has added messages that are not on screen yet. */
  isBehind: boolean;
  /** The person's choice for the last message. */
  chosenModelId?: string;
  /** Is scrolled into view once, and stays there until the person sends a message. */
  found?: FoundText;
  compactResult: CompactResult | null;
  activeCanvas: ActiveCanvas | null;
  /** A counter that is incremented when the agent has changed the canvas. */
  canvasRefreshTrigger: number;
}

export interface ActiveCanvas {
  identifier: string;
  conversationId: string;
}

/** A message that the person has searched for, and the words. */
export interface FoundText {
  messageId: string;
  text: string;
}

interface OpenConversations {
  /** The conversation on screen; null for a new one, which has no session before its first message. */
  shownId: string | null;
  /** True while a first message is being sent: the new conversation on screen is empty only for a moment. */
  isBeginning: boolean;
  byId: Readonly<Record<string, OpenConversation>>;
}

const NEW_CONVERSATION: OpenConversation = {
  title: NEW_CONVERSATION_TITLE,
  messages: [],
  status: 'ready',
  pendingRuns: [],
  isBehind: false,
  compactResult: null,
  activeCanvas: null,
  canvasRefreshTrigger: 0,
};

/**
 * The store of open conversations: the one on screen, and those whose answers are still streaming. Updates always name
 * their conversation by id, never as "the one on screen", so that no answer lands in the wrong conversation.
 */
const useOpenConversations = create<OpenConversations>(() => ({
  shownId: null,
  isBeginning: false,
  byId: {},
}));

const shownIn = ({ shownId, byId }: OpenConversations): OpenConversation =>
  (shownId !== null && byId[shownId]) || NEW_CONVERSATION;

/** Selects a part of the conversation on screen; the component renders again only when that part has changed. */
export const useShownConversation = <Part>(select: (conversation: OpenConversation) => Part): Part =>
  useOpenConversations((state) => select(shownIn(state)));

export const useShownId = (): string | null => useOpenConversations(({ shownId }) => shownId);

export const useIsBeginning = (): boolean => useOpenConversations(({ isBeginning }) => isBeginning);

export const setIsBeginning = (isBeginning: boolean): void => useOpenConversations.setState({ isBeginning });

/** Changes with every chunk of an answer, so use it only in the component that renders the messages. */
export const useMessages = (): ChatMessage[] => useShownConversation(({ messages }) => messages);

export const getMessages = (): ChatMessage[] => shownIn(useOpenConversations.getState()).messages;

export const getShownId = (): string | null => useOpenConversations.getState().shownId;

export const getConversation = (id: string): OpenConversation | undefined =>
  useOpenConversations.getState().byId[id];

/** Does nothing for a conversation that is not open any more. */
export function changeConversation(
  id: string,
  change: Partial<OpenConversation> | ((conversation: OpenConversation) => Partial<OpenConversation>),
): void {
  useOpenConversations.setState(({ byId }) => {
    const conversation = byId[id];
    if (!conversation) return {};
    const changes = typeof change === 'function' ? change(conversation) : change;
    return { byId: { ...byId, [id]: { ...conversation, ...changes } } };
  });
}

/** For events that name no conversation. */
export function changeAllMessages(change: (messages: ChatMessage[]) => ChatMessage[]): void {
  for (const [id, { messages }] of Object.entries(useOpenConversations.getState().byId)) {
    const changed = change(messages);
    if (changed !== messages) changeConversation(id, { messages: changed });
  }
}

export function openConversation(id: string, conversation: Partial<OpenConversation> = {}): void {
  useOpenConversations.setState(({ byId }) => ({
    byId: { ...byId, [id]: { ...NEW_CONVERSATION, ...conversation } },
  }));
}

export function closeConversation(id: string): void {
  useOpenConversations.setState(({ byId: { [id]: _closed, ...byId } }) => ({ byId }));
}

/**
 * Frees the memory of a conversation that is neither on screen nor streaming; it can be loaded again. One that has failed
 * stays open, because the error is stored nowhere else.
 */
export function closeIfUnused(id: string): void {
  const { pendingRuns, status } = getConversation(id) ?? {};
  if (id !== getShownId() && pendingRuns?.length === 0 && status !== 'error') closeConversation(id);
}

/** Puts an open conversation on screen, or with null a new one. */
export function showConversation(id: string | null): void {
  const left = getShownId();
  useOpenConversations.setState({ shownId: id });
  if (left !== null) closeIfUnused(left);
}
