/*
 * Turns the content of a Feishu message into plain text for the agent. A text is taken as it is,
 * and posts and cards are put together row by row from their elements. Where that gives nothing, a
 * short description of the type takes its place, in the language of the window.
 */
import { isRecord, parseRecord, textOr } from '../../../shared/values';
import { inWindowLanguage } from '../../settings/window-language';
import { describeMedia } from '../describe-media';

/** What the agent reads of a message, from its type and its content, which is JSON text. */
export function readFeishuMessage(type = '', content = '{}'): string {
  const parts = parseRecord(content);
  // Content that cannot be read as a record is passed on unchanged, so nothing the user wrote is
  // lost.
  if (!parts) return content;
  if (typeof parts.text === 'string') return parts.text;
  const title = textOr(parts.title, '');
  const lines = linesOf(parts.content ?? parts.elements);
  // An empty title and empty rows drop out. A file has neither, so {"file_name": "plan.pdf"} joins
  // to an empty text and `describe` takes over.
  return [title, ...lines].filter(Boolean).join('\n') || describe(type, textOr(parts.file_name, ''));
}

/** Formatted posts and cards consist of lines, and these of elements. */
function linesOf(rows: unknown): string[] {
  if (!Array.isArray(rows)) return [];
  // A row that is not an array becomes an empty text, which the caller filters out. Elements are
  // joined without a separator, as they bring their own spaces.
  return rows.map((row) => (Array.isArray(row) ? row.filter(isRecord).map(readElement).join('') : ''));
}

function readElement(element: Record<string, unknown>): string {
  const text = textOr(element.text, '');
  switch (element.tag) {
    case 'a':
      return `[${text}](${textOr(element.href, '')})`;
    case 'at':
      return `@${textOr(element.user_name, '') || textOr(element.user_id, '')}`;
    case 'code_block':
      return `\`\`\`\n${text}\n\`\`\``;
    case 'emotion':
      return `[${textOr(element.emoji_type, '')}]`;
    case 'img':
      return describe('image');
    case 'media':
      return describe('media');
    default:
      // Unknown tags still give their text, or nothing when they have none.
      return text;
  }
}

function describe(type: string, filename?: string): string {
  switch (type) {
    case '':
      // No type and no readable content gives an empty text, on which `FeishuChannel.handleEvent`
      // drops the message.
      return '';
    case 'image':
      return describeMedia({ kind: 'photo' });
    case 'sticker':
      return describeMedia({ kind: 'sticker' });
    case 'audio':
    case 'file':
    case 'folder':
    case 'media':
      return describeMedia({ kind: 'document', filename });
    default:
      return inWindowLanguage({
        en: `[The user sent a message that cannot be shown: ${type}]`,
        zh: `[用户发送了一条无法显示的消息：${type}]`,
      });
  }
}
