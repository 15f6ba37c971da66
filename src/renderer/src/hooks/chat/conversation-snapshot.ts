import type { ChatStatus } from '../../../../shared/types/chat';
import type { ChatMessage, MessagePart } from '../../../../shared/types/messages';

/**
 * Snapshots are applied only for runs that this window did not start, such as those of schedules and chat apps. The
 * window's own runs update their answers from stream events.
 */
export const shouldApplyConversationSnapshot = (
  snapshotSessionId: string,
  currentConversationId: string | null,
  hasOwnRun: boolean,
): boolean => snapshotSessionId === currentConversationId && !hasOwnRun;

/** The status of a conversation with such a run: its answer begins with its first message after the question. */
export const statusOfRun = (messages: ChatMessage[]): ChatStatus =>
  messages.at(-1)?.role === 'user' ? 'submitted' : 'streaming';

/** Replaces the message of this snapshot or adds it. The first one also replaces the empty placeholder message. */
export function mergeSnapshotMessage(messages: ChatMessage[], message: ChatMessage): ChatMessage[] {
  const index = messages.findLastIndex(({ id }) => id === message.id);
  const shown = messages[index];
  if (shown && isNewTurn(shown.parts, message.parts)) {
    const finished = { ...shown, id: `${shown.id}-${messages.length}` };
    return [...messages.with(index, finished), message];
  }
  if (shown) return messages.with(index, message);
  const last = messages.at(-1);
  const isWaiting = last?.role === 'assistant' && last.parts.length === 0;
  return [...(isWaiting ? messages.slice(0, -1) : messages), message];
}

/**
 * Detects a new turn. A run keeps one message id through all its turns, but its snapshots hold only the newest turn.
 * The previous turn stays on screen as a message of its own, just as it will be loaded from the session.
 */
function isNewTurn(shown: MessagePart[], parts: MessagePart[]): boolean {
  const [first, now] = [shown[0], parts[0]];
  if (!first) return false;
  if (!now || parts.length < shown.length) return true;
  if (now.type === 'tool_call' && first.type === 'tool_call') return now.callId !== first.callId;
  if (!('text' in now && 'text' in first)) return true;
  // Text that turns out to be reasoning gets a part of its own, without the tag at its end; the reverse happens as well.
  if (first.type === 'text' && now.type === 'reasoning')
    return parts.length === shown.length || !first.text.startsWith(now.text);
  return !now.text.startsWith(first.text);
}
