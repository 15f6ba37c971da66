import type { SessionEntry, SessionMessageEntry, StoredMessage } from '../../../platform/session-files';
import { endOf, startOf } from '../../../shared/cut-text';
import { isRecord, textOr } from '../../../shared/values';
import type { SentFiles } from '../../sessions/session-records';
import { withAttached } from '../context/sent-files';

/** Truncates each message. Long ones are mostly tool results, whose beginning is enough for a summary. */
const MESSAGE_MAX_CHARS = 2000;
const TOOL_ARGUMENTS_MAX_CHARS = 500;

export const isMessageEntry = (entry: SessionEntry): entry is SessionMessageEntry => entry.type === 'message';

/** Text of a message, without images. */
export function extractTextFromEntry(entry: SessionEntry): string {
  const content = isMessageEntry(entry) ? entry.message.content : undefined;
  if (content === undefined || content === null) return '';
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return JSON.stringify(content);
  return content.filter(isRecord).map(textOfBlock).filter(Boolean).join('\n');
}

function textOfBlock(block: Record<string, unknown>): string {
  switch (block.type) {
    case 'text':
      return textOr(block.text, '');
    case 'thinking':
      return `[Thinking]: ${textOr(block.thinking, textOr(block.text, ''))}`;
    case 'toolCall':
    case 'tool_use': {
      const args = block.arguments ?? block.input ?? {};
      const json = typeof args === 'string' ? args : JSON.stringify(args);
      return `[Tool: ${textOr(block.name, '')}] ${startOf(json, TOOL_ARGUMENTS_MAX_CHARS)}`;
    }
    default:
      return '';
  }
}

/** The transcript for a summary, one text per message. `sent` holds the files that the questions name. */
export const serializeEntries = (
  entries: readonly SessionEntry[],
  sent: ReadonlyMap<StoredMessage, SentFiles>,
): string[] =>
  entries.filter(isMessageEntry).map((entry) => {
    const text = extractTextFromEntry(entry);
    const isQuestion = entry.message.role === 'user';
    const files = sent.get(entry.message) ?? {};
    return `[${labelOf(entry)}]: ${isQuestion ? withAttached(leaveOutMiddle(text), [files]) : leaveOutEnd(text)}`;
  });

const leaveOutEnd = (text: string): string => {
  const cut = text.length - MESSAGE_MAX_CHARS;
  return cut > 0 ? `${startOf(text, MESSAGE_MAX_CHARS)}... [${cut} chars truncated]` : text;
};

/** Truncates a long question. What the person wants often stands below a pasted text. */
export const leaveOutMiddle = (text: string): string => {
  const cut = text.length - 2 * MESSAGE_MAX_CHARS;
  if (cut <= 0) return text;
  return `${startOf(text, MESSAGE_MAX_CHARS)}... [${cut} chars truncated] ...${endOf(text, MESSAGE_MAX_CHARS)}`;
};

function labelOf({ message: { role, toolName } }: SessionMessageEntry): string {
  if (role === 'user') return 'User';
  if (role === 'assistant') return 'Assistant';
  return role === 'toolResult' ? `[Tool Result (${toolName || 'unknown'})]` : role;
}
