/*
 * Gives a window one conversation. With a finite `newest` it first tries the end of the session
 * file, and opens the whole session when that yields nothing. Either way the answer still being
 * streamed is then merged in, the list is cut and stored metadata is laid over the result. An
 * error while loading is logged and becomes null.
 */
import { isInMemory } from '../../platform/session-files';
import { replaceById } from '../../shared/replace-by-id';
import type { Conversation } from '../../shared/types/conversations';
import type { ChatMessage } from '../../shared/types/messages';
import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { activeChatRuns } from './active-chat-runs';
import { openConversation, pathOfConversation, takeInOtherComputers } from './open-sessions';
import { readConversationEnd } from './read-conversation-end';
import type { SessionMetaEntry } from './session-records';

/**
 * Loads a conversation for a window, with the answer that is still being streamed; null when it cannot be loaded.
 * `newest` limits it to that many messages, which load faster.
 */
export async function readConversation(id: string, newest = Infinity): Promise<Conversation | null> {
  const vaultPath = getVaultPath();
  if (!vaultPath) return null;
  try {
    const { conversation, meta } =
      (await readEndFromDisk(id, vaultPath, newest)) ?? (await readWhole(id, vaultPath));
    // Asks with the id of what was loaded, since `openConversation` also accepts a part of an id.
    const live = activeChatRuns.getLiveMessage(conversation.id);
    // The live message goes in before the cut, so it counts towards `newest`; with Infinity, slice
    // keeps the whole list.
    return {
      ...conversation,
      messages: withLiveMessage(conversation.messages, live).slice(-newest),
      isBeingAnswered: activeChatRuns.isBeingAnswered(conversation.id),
      ...(meta && shownMeta(meta)),
    };
  } catch (error) {
    log.scope('conversation-get').debug('Failed to load conversation', id, error);
    return null;
  }
}

/** The live message replaces what is stored of the same turn, whose tools are still running. */
function withLiveMessage(messages: ChatMessage[], live: ChatMessage | null): ChatMessage[] {
  if (!live) return messages;
  // A stored message that shares a call id with the live one is dropped even if its own id
  // differs; otherwise the same call would show twice.
  const callIds = new Set(callIdsOf(live));
  return replaceById(
    messages.filter((message) => !callIdsOf(message).some((id) => callIds.has(id))),
    live,
  );
}

const callIdsOf = ({ parts }: ChatMessage): string[] =>
  parts.flatMap((part) => (part.type === 'tool_call' ? [part.callId] : []));

async function readWhole(id: string, vaultPath: string) {
  const session = await openConversation(id, vaultPath);
  return { conversation: session.toConversation(), meta: session.getLastSessionMeta() };
}

async function readEndFromDisk(id: string, vaultPath: string, newest: number) {
  if (!Number.isFinite(newest)) return undefined;
  // Has to precede the path lookup: it may forget an open session whose file is one of the copies,
  // and that path must not be used here.
  takeInOtherComputers(id, vaultPath);
  const path = pathOfConversation(id, vaultPath);
  return path && !isInMemory(path) ? readConversationEnd(path, newest) : undefined;
}

const shownMeta = (meta: SessionMetaEntry): Partial<Conversation> => ({
  isPinned: meta.pinned ?? false,
  isArchived: meta.archived ?? false,
  folderId: meta.folderId ?? null,
  tags: meta.tags ?? [],
  hasCustomTitle: meta.customTitle ?? false,
  lastModelId: meta.lastModelId,
  chosenModelId: meta.chosenModelId,
  channelInfo: meta.channelInfo ?? null,
});
