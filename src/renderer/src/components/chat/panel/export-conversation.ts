import { toast } from 'sonner';

import { findFencedLines } from '../../../../../shared/code-in-text';
import { nameOf } from '../../../../../shared/note-tree';
import { sayTitle } from '../../../../../shared/placeholder-titles';
import { isPicture } from '../../../../../shared/sent-file-parts';
import type { Conversation } from '../../../../../shared/types/conversations';
import type { ChatMessage, MessagePart, ToolCallPart } from '../../../../../shared/types/messages';
import { readConversation } from '../../../hooks/chat/switch-conversation';
import { getLanguage } from '../../../lib/language';
import { parseMaybeDoubleEncodedObject, shownText } from '../../../lib/read-result';
import { parseAskUserAnswer, parseAskUserArgs } from '../cards/question/read-question';

const HEADING: Record<ChatMessage['role'], string> = {
  user: '## User',
  assistant: '## Assistant',
  system: '## System',
};

const TEXT = {
  en: 'Saved in your downloads folder',
  zh: '已保存到「下载」文件夹',
};

/** Downloads what a window shows of a conversation as a Markdown file, and says where it is. */
export async function exportConversation(id: string): Promise<void> {
  const conversation = await readConversation(id);
  if (!conversation) return;
  const title = sayTitle(conversation.title, getLanguage());
  const file = new Blob([toMarkdown({ ...conversation, title })], { type: 'text/markdown' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `${title.replace(/[/\\?%*:|"<>]/g, '-')}.md`;
  link.click();
  toast.success(TEXT[getLanguage()]); // without a name, because the second file gets another one
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000); // the download reads it after the click
}

export function toMarkdown({ title, createdAt, messages }: Conversation): string {
  const shown = messages.filter(({ isMeta }) => !isMeta);
  const showOnce = placePictures(shown.flatMap(({ parts }) => parts));
  return [
    `# ${title}`,
    '',
    `> Created: ${new Date(createdAt).toLocaleString()}`,
    '',
    ...shown.flatMap(({ role, parts }) => [HEADING[role], '', ...parts.map(showOnce).flatMap(toParagraph)]),
  ].join('\n');
}

/**
 * An answer shows a generated picture by its name alone, which leads nowhere from the downloads folder. It gets the whole
 * path there, and the call that made the picture does not show it again.
 */
function placePictures(parts: MessagePart[]): (part: MessagePart) => MessagePart {
  const byName = (path: string) => `](${nameOf(path)})`;
  const isInAnswer = (path: string) =>
    parts.some((part) => part.type === 'text' && part.text.includes(byName(path)));
  const placed = parts
    .map(pathOfGenerated)
    .filter((path) => path !== undefined)
    .filter(isInAnswer);
  return (part) => {
    if (placed.includes(pathOfGenerated(part) ?? '')) return { ...part, result: undefined };
    if (part.type !== 'text') return part;
    const withPath = (text: string, path: string) => text.replaceAll(byName(path), () => `](<${path}>)`);
    return { ...part, text: placed.reduce(withPath, part.text) };
  };
}

/** With an empty line behind it: the answer would belong to the quote of its thinking. */
function toParagraph(part: MessagePart): string[] {
  const lines = [toLines(part)].flat();
  return lines.length > 0 ? [...lines, ''] : [];
}

function toLines(part: MessagePart): string | string[] {
  switch (part.type) {
    case 'text':
      return closeCodeBlock(part.text);
    case 'reasoning':
      return part.text.replace(/^/gm, '> ');
    case 'image':
      return isPicture(part) ? toPicture(part.path) : toLink(part.path);
    case 'tool_call':
      return [`\`[${part.name}]\` ${part.args}`, ...outcomeOf(part)];
    default:
      return [];
  }
}

/** A stopped answer may end within a code block, which would take in all the messages below it. */
function closeCodeBlock(text: string): string {
  const lines = text.split('\n');
  const isCode = findFencedLines();
  const firstAt = lines.map(isCode).lastIndexOf(false) + 1;
  const [, fence] = /^ {0,3}(`{3,}|~{3,})/.exec(lines[firstAt] ?? '') ?? []; // one in a list or a quote ends with that
  return fence && isCode('') ? `${text}\n${fence}` : text;
}

/** What a person has seen or said in a call; other results are for the model. */
function outcomeOf(part: ToolCallPart): string[] {
  const { name, args, result } = part;
  const picture = pathOfGenerated(part);
  if (picture) return [toPicture(picture)];
  const answer = name === 'ask_user' ? parseAskUserAnswer(result) : undefined;
  if (answer === undefined) return [];
  const options = parseAskUserArgs(args)?.options ?? [];
  const labels = [answer].flat().map((given) => options.find(({ value }) => value === given)?.label ?? given);
  return [`**User:** ${labels.join(', ')}`];
}

function pathOfGenerated(part: MessagePart): string | undefined {
  if (part.type !== 'tool_call' || part.name !== 'generate_image') return undefined;
  return shownText(parseMaybeDoubleEncodedObject(part.result)?.filePath) || undefined;
}

const toLink = (path: string): string => `[${nameOf(path)}](<${path}>)`;
const toPicture = (path: string): string => `!${toLink(path)}`;
