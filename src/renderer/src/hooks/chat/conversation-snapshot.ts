import type { ChatMessage, MessagePart } from '../../../../shared/types/messages';

/**
 * Snapshots show the runs that this window did not start, such as those of schedules and chat apps. Its own runs write
 * their answers themselves, piece by piece.
 */
export const shouldApplyConversationSnapshot = (
  snapshotSessionId: string,
  currentConversationId: string | null,
  hasOwnRun: boolean,
): boolean => snapshotSessionId === currentConversationId && !hasOwnRun;

/** The empty message that waits for an answer makes room for the first one that comes. */
export function mergeSnapshotMessage(messages: ChatMessage[], message: ChatMessage): ChatMessage[] {
  const index = messages.findLastIndex(({ id }) => id === message.id);
  const shown = messages[index];
  if (shown && beginsAnew(shown.parts, message.parts)) {
    const finished = { ...shown, id: `${shown.id}-${messages.length}` };
    return [...messages.with(index, finished), message];
  }
  if (shown) return messages.with(index, message);
  const last = messages.at(-1);
  const isWaiting = last?.role === 'assistant' && last.parts.length === 0;
  return [...(isWaiting ? messages.slice(0, -1) : messages), message];
}

/**
 * A run keeps one message id through all its turns, but its snapshots hold only the newest turn. The one before stays on
 * screen as a message of its own, just as it will come back from the session.
 */
function beginsAnew(shown: MessagePart[], parts: MessagePart[]): boolean {
  const [first, now] = [shown[0], parts[0]];
  if (!first) return false;
  if (!now || parts.length < shown.length) return true;
  if (now.type === 'tool_call' && first.type === 'tool_call') return now.callId !== first.callId;
  return !('text' in now && 'text' in first && now.type === first.type && now.text.startsWith(first.text));
}
