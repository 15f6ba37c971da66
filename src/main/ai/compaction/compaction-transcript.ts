import { isToolCall, STOPPED } from '../../../platform/llm';
import type { SessionEntry, SessionMessageEntry, StoredMessage } from '../../../platform/session-files';
import { leaveOutMiddle, startOf } from '../../../shared/cut-text';
import { estimateTokens } from '../../../shared/tokens';
import { isRecord, textOr, tryTo } from '../../../shared/values';
import type { SentFiles } from '../../sessions/session-records';
import { datesOf } from '../context/question-dates';
import { withAttached } from '../context/sent-files';
import { isFinalAnswer } from '../context/unanswered-questions';

/** Truncates each message. The beginning of a tool result is enough for a summary. */
const MESSAGE_MAX_CHARS = 2000;
const TOOL_ARGUMENTS_MAX_CHARS = 500;

export const isMessageEntry = (entry: SessionEntry): entry is SessionMessageEntry => entry.type === 'message';

/** Text of a message, without its images and thoughts. */
export function extractTextFromEntry(entry: SessionEntry): string {
  const content = isMessageEntry(entry) ? entry.message.content : undefined;
  if (content === undefined || content === null) return '';
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return JSON.stringify(content);
  return content.filter(isRecord).map(textOfBlock).filter(Boolean).join('\n');
}

function textOfBlock(block: Record<string, unknown>): string {
  if (block.type === 'text') return textOr(block.text, '');
  if (!isToolCall(block)) return '';
  const args = block.arguments ?? block.input ?? block.args ?? {};
  const json = typeof args === 'string' ? args : JSON.stringify(args);
  return `[Tool: ${textOr(block.name, '')}] ${startOf(json, TOOL_ARGUMENTS_MAX_CHARS)}`;
}

interface TranscriptOptions {
  /** The files that the questions name. */
  sent: ReadonlyMap<StoredMessage, SentFiles>;
  /** A longer question, or report of sub-agents, is passed on without its middle. */
  maxQuestionTokens: number;
  /** Whether the work on the last question goes on after these entries. */
  isGoingOn: boolean;
}

/**
 * The transcript for a summary, one text per message. It names the days on which something was said, and the orders that were
 * stopped: the summary would hold them as open tasks.
 */
export function serializeEntries(
  entries: readonly SessionEntry[],
  { sent, maxQuestionTokens, isGoingOn }: TranscriptOptions,
): string[] {
  const messages = entries.filter(isMessageEntry);
  return messages.map((entry, index) => {
    const { message } = entry;
    const text = extractTextFromEntry(entry);
    const isLast = index === messages.length - 1;
    const isTurnOver =
      message.role !== 'system' && (isLast ? !isGoingOn : messages[index + 1]?.message.role === 'user');
    const isStopped =
      (hasBrokenOff(message) && !(isLast && isGoingOn)) || (isTurnOver && !isFinalAnswer(message));
    const label = `[${labelOf(entry)}]: `;
    if (message.role === 'assistant') {
      return label + [leaveOutMiddle(text), isStopped && STOPPED].filter(Boolean).join('\n\n');
    }
    const isLong = estimateTokens(text) > maxQuestionTokens;
    if (message.role !== 'user') {
      const isReport = message.toolName === 'spawn_subagent';
      const result = isReport ? (isLong ? shortenReports(text) : text) : leaveOutEnd(text);
      return label + result + (isStopped ? NOT_ANSWERED : '');
    }
    const question = isLong ? leaveOutMiddle(text) : text;
    const date = datesOf([message], '').get(message); // of each, because a long transcript is cut anywhere
    const dated = [date, question].filter(Boolean).join('\n');
    return label + withAttached(dated, [sent.get(message) ?? {}]) + (isStopped ? NOT_ANSWERED : '');
  });
}

/** Each of them loses its middle, or only the first and the last would be left. */
const shortenReports = (json: string): string =>
  tryTo(() =>
    JSON.stringify(
      JSON.parse(json, (_, value) => (typeof value === 'string' ? leaveOutMiddle(value) : value)),
    ),
  ) ?? leaveOutMiddle(json);

const NOT_ANSWERED = `\n\n[Assistant]: ${STOPPED}`;

const hasBrokenOff = ({ stopReason }: StoredMessage): boolean =>
  stopReason === 'aborted' || stopReason === 'error';

const leaveOutEnd = (text: string): string => {
  const cut = text.length - MESSAGE_MAX_CHARS;
  return cut > 0 ? `${startOf(text, MESSAGE_MAX_CHARS)}... [${cut} chars truncated]` : text;
};

function labelOf({ message: { role, toolName } }: SessionMessageEntry): string {
  if (role === 'user') return 'User';
  if (role === 'assistant') return 'Assistant';
  return role === 'toolResult' ? `[Tool Result (${toolName || 'unknown'})]` : role;
}
