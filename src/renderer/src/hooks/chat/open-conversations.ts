import { create } from 'zustand';

import type { ChatStatus } from '../../../../shared/types/chat';
import type { CompactResult } from '../../../../shared/types/compaction';
import type { ChatMessage } from '../../../../shared/types/messages';

const NEW_CONVERSATION_TITLE = '新对话';

export interface OpenConversation {
  title: string;
  messages: ChatMessage[];
  status: ChatStatus;
  /** The ids of the answers that the window waits for, those that are only being stopped included. */
  pendingRuns: readonly string[];
  /** Somebody else has been answered here while the window waited: what is on screen lacks that. */
  isBehind: boolean;
  compactResult: CompactResult | null;
  activeCanvas: ActiveCanvas | null;
  /** Another number says that the agent has changed the canvas. */
  canvasRefreshTrigger: number;
}

export interface ActiveCanvas {
  identifier: string;
  conversationId: string;
}

interface OpenConversations {
  /** The conversation on screen; null for a new one, which has no session before its first message. */
  shownId: string | null;
  /** A first message is on its way: the new conversation on screen will not stay empty. */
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
 * The conversations that the window holds: the one on screen, and those whose answers it still waits for. Everything is
 * written by the conversation's id, never to "the one on screen", so that what belongs to one cannot reach another.
 */
const useOpenConversations = create<OpenConversations>(() => ({
  shownId: null,
  isBeginning: false,
  byId: {},
}));

const shownIn = ({ shownId, byId }: OpenConversations): OpenConversation =>
  (shownId !== null && byId[shownId]) || NEW_CONVERSATION;

/** Part of the conversation on screen; draws the component anew only when that part has changed. */
export const useShownConversation = <Part>(select: (conversation: OpenConversation) => Part): Part =>
  useOpenConversations((state) => select(shownIn(state)));

export const useShownId = (): string | null => useOpenConversations(({ shownId }) => shownId);

export const useIsBeginning = (): boolean => useOpenConversations(({ isBeginning }) => isBeginning);

export const setIsBeginning = (isBeginning: boolean): void => useOpenConversations.setState({ isBeginning });

/** A new list with every piece of an answer: for the component that draws the messages, not for those around it. */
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

/** Forgets a conversation that is neither on screen nor being answered: the service has all of it. */
export function closeIfUnused(id: string): void {
  if (id !== getShownId() && getConversation(id)?.pendingRuns.length === 0) closeConversation(id);
}

/** Puts an open conversation on screen, or with null a new one. */
export function showConversation(id: string | null): void {
  const left = getShownId();
  useOpenConversations.setState({ shownId: id });
  if (left !== null) closeIfUnused(left);
}
