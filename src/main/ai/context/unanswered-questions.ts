import { isToolCall } from '../../../platform/llm';
import { isRecord, textOr } from '../../../shared/values';

/** A message for the model, or as a session file has it. */
interface Said {
  role: string;
  content?: unknown;
  /** Sent with the next question. */
  isPreface?: true;
  stopReason?: string;
}

/** Whether an answer ends the work on a question: one that calls a tool has still to read the result. */
export function isFinalAnswer({ role, content }: Said): boolean {
  if (role !== 'assistant') return false;
  if (!Array.isArray(content)) return textOr(content, '').trim() !== '';
  const blocks = content.filter(isRecord);
  const hasText = blocks.some(({ type, text }) => type === 'text' && textOr(text, '').trim() !== '');
  return hasText && !blocks.some(isToolCall);
}

/** Whether the work on a question has ended by itself. The last answer may be empty, behind a call that sets a title. */
function isAnswered(turn: readonly Said[]): boolean {
  const last = turn.findLast(({ role }) => role === 'assistant' || role === 'toolResult');
  if (last?.role !== 'assistant' || last.stopReason === 'aborted' || last.stopReason === 'error')
    return false;
  return !Array.isArray(last.content) || !last.content.filter(isRecord).some(isToolCall);
}

/** All messages of the questions that have no answer, with the work that was done for them. The newest one is left out. */
export function findUnanswered<Message extends Said>(messages: readonly Message[]): Set<Message> {
  const unanswered: Message[] = [];
  let turn: Message[] = [];
  for (const message of messages) {
    if (message.role !== 'user' || message.isPreface) {
      if (turn.length > 0) turn.push(message); // before the first question stands the rest of a compacted one
      continue;
    }
    if (!isAnswered(turn)) unanswered.push(...turn);
    turn = [message];
  }
  return new Set(unanswered);
}
