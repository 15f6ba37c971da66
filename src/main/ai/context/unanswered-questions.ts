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

/**
 * Whether questions with results of tools are included, though the model needs to know what is done: those whose work has
 * failed, and those whose work was stopped.
 */
export interface WithWork {
  withFailedWork?: boolean;
  withStoppedWork?: boolean;
}

/**
 * All messages of the questions that have no answer, because that was stopped or has failed. The newest question is left
 * out.
 */
export function findUnanswered<Message extends Said>(
  messages: readonly Message[],
  { withFailedWork = false, withStoppedWork = false }: WithWork,
): Set<Message> {
  const unanswered: Message[] = [];
  let turn: Message[] = [];
  for (const message of messages) {
    if (message.role !== 'user' || message.isPreface) {
      if (turn.length > 0) turn.push(message); // before the first question stands the rest of a compacted one
      continue;
    }
    const hasWork = turn.some(({ role }) => role === 'toolResult');
    const hasFailed = turn.at(-1)?.stopReason === 'error';
    const isFound = !turn.some(isFinalAnswer) && (!hasWork || (hasFailed ? withFailedWork : withStoppedWork));
    if (isFound) unanswered.push(...turn);
    turn = [message];
  }
  return new Set(unanswered);
}
