import { startOf } from '../../shared/cut-text';
import type { InlineKeyboard } from './types';

/** Limits of Telegram, in UTF-16 code units. */
export const TELEGRAM_TEXT_MAX = 4096;
export const TELEGRAM_CAPTION_MAX = 1024;

/** A private-use character around the index of a code span, while the text around it is converted. */
export const PH = '\uE000';

/** The tag in which the agent offers choices; they become buttons. */
export const CHOICES_RE = /<mg-choices>\s*([\s\S]*?)<\/mg-choices>/;

/** A line with more backticks behind is text: it would be lost as the opening of a code block. */
const FENCE = /^\s*```+[^`]*$/;

export const escapeHtml = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** Converts Markdown to the few HTML tags that Telegram renders. Everything else stays as it is written. */
export function markdownToTelegramHtml(md: string): string {
  if (!md) return '';
  let isCode = false;
  const lines = md.split('\n').map((line) => {
    if (!FENCE.test(line)) return isCode ? escapeHtml(line) : convertInline(line);
    isCode = !isCode;
    return isCode ? '<pre>' : '</pre>';
  });
  return [...lines, ...(isCode ? ['</pre>'] : [])].join('\n');
}

/** Begins and ends with the same number of backticks, so that "``a`b``" can hold some itself. */
const CODE = /(?<!`)(`+)(?!`)(.*?[^`])\1(?!`)/g;
/** A target may hold one level of parentheses, as many addresses of Wikipedia do. */
const LINK = /\[([^\]]+)\]\(((?:[^()]|\([^()]*\))+)\)/g;
/** The path of a note. As a link, Telegram would open the website of that name: "md" is a top-level domain. */
const NOTE_PATH = /^(?![a-z][\w+.-]*:).*\.md(?:#|$)/i;
/** Asterisks and tildes belong to an address only when it goes on after them. */
const BARE_ADDRESS = /https?:\/\/(?:[^\s*~]|[*~]+(?=[\w/]))+/g;

/**
 * An opening mark has no blank after it, a closing one none before it: "2 * 3 * 4" is no emphasis. Nor are "5*3 and 4*2",
 * "x**2 + y**2" and the asterisks in a path, but "共3**项**" is.
 */
const ITALIC = /(?<![*\\])(?!(?<=\w)\*[!-~]|(?<=\/)\*[./])\*(?![\s*])([^*\n]+)(?<![\s\\])\*(?!\*(?!\*))/g;
/** May hold an asterisk of its own, as in "**2 * 3 = 6**". */
const BOLD =
  /(?<!\\)(?!(?<=\w)\*\*[!-~]|(?<=\/)\*\*[./])\*\*(?!\s)((?:[^*]|(?<=\w)\*(?!\*)|(?<=\s)\*(?=\s))+)(?<![\s\\])\*\*/g;
const STRUCK = /~~(?!\s)([^~]+)(?<!\s)~~/g;
/** Italic text is looked for inside bold text, and again around it. */
const EMPHASIS: [marked: RegExp, tag: string][] = [
  [ITALIC, 'i'],
  [BOLD, 'b'],
  [ITALIC, 'i'],
  [STRUCK, 's'],
];

export function convertInline(line: string): string {
  const hidden: string[] = [];
  /** Keeps a finished part out of the conversion of the others, so that tags never overlap: Telegram refuses those. */
  const hide = (html: string) => `${PH}${hidden.push(html) - 1}${PH}`;
  const emphasize = (text: string): string =>
    EMPHASIS.reduce(
      (html, [marked, tag]) =>
        html.replace(marked, (_, inner: string) => hide(`<${tag}>${emphasize(inner)}</${tag}>`)),
      text.replace(BARE_ADDRESS, hide),
    );
  const html = escapeHtml(
    line.replace(CODE, (_, _fence, code: string) => hide(`<code>${escapeHtml(code)}</code>`)),
  ).replace(LINK, (_, text: string, target: string) =>
    NOTE_PATH.test(target)
      ? `${text} (${hide(`<code>${target}</code>`)})`
      : hide(`<a href="${target.replaceAll('"', '&quot;')}">${emphasize(text)}</a>`),
  );
  return hidden.reduceRight(
    (text, part, index) => text.replaceAll(`${PH}${index}${PH}`, () => part),
    emphasize(html),
  );
}

/** The JSON text of a Feishu message card. */
export const markdownToFeishuCardContent = (markdown: string): string =>
  JSON.stringify({ elements: [{ tag: 'div', text: { tag: 'lark_md', content: markdown } }] });

export const splitForTelegram = (text: string, maxLen = TELEGRAM_TEXT_MAX): string[] =>
  chunkText(text, maxLen);
export const splitTelegramCaption = (text: string, maxLen = TELEGRAM_CAPTION_MAX): string[] =>
  chunkText(text, maxLen);

/** Splits a text at the limit of a message, preferably between paragraphs, else lines, sentences or words. */
export function chunkText(text: string, maxLen: number): string[] {
  if (!text) return [];
  if (text.length <= maxLen) return [text];
  const units = text
    .split(/\n{2,}/)
    .flatMap((paragraph) =>
      paragraph.length > maxLen ? splitLargeParagraph(paragraph, maxLen) : [paragraph],
    );
  return pack(units, '\n\n', maxLen);
}

export const splitLargeParagraph = (para: string, maxLen: number): string[] =>
  packSplitting(para.split('\n'), '\n', maxLen, splitLongLine);

export const splitLongLine = (line: string, maxLen: number): string[] =>
  packSplitting(
    line.match(/[^。.!！?？;；\s]*[。.!！?？;；\s]|[^。.!！?？;；\s]+$/g) ?? [],
    '',
    maxLen,
    hardSplit,
  );

/** Pieces of `maxLen` characters. Never cuts a surrogate pair, so a piece before an emoji may be shorter. */
export function hardSplit(text: string, maxLen: number): string[] {
  const pieces: string[] = [];
  for (let rest = text; rest;) {
    const piece = startOf(rest, maxLen) || rest.slice(0, maxLen);
    pieces.push(piece);
    rest = rest.slice(piece.length);
  }
  return pieces;
}

/** Joins neighbours as long as they fit. A unit that is too long goes through `split`, and its pieces stay alone. */
function packSplitting(
  units: string[],
  glue: string,
  maxLen: number,
  split: (unit: string, maxLen: number) => string[],
): string[] {
  const packed: string[] = [];
  let short: string[] = [];
  for (const unit of units) {
    if (unit.length <= maxLen) short.push(unit);
    else {
      packed.push(...pack(short, glue, maxLen), ...split(unit, maxLen));
      short = [];
    }
  }
  return [...packed, ...pack(short, glue, maxLen)];
}

function pack(units: string[], glue: string, maxLen: number): string[] {
  const packed: string[] = [];
  let current = '';
  for (const unit of units) {
    const joined = current ? current + glue + unit : unit;
    if (joined.length <= maxLen) current = joined;
    else {
      if (current) packed.push(current);
      current = unit;
    }
  }
  return current ? [...packed, current] : packed;
}

const FENCE_END = '\n```';

/** Whether a text ends within a code block. */
const endsInCode = (text: string): boolean =>
  text.split('\n').filter((line) => FENCE.test(line)).length % 2 === 1;

/** A notice of the program that follows an answer, which may have been cut off anywhere, also within a code block. */
export const noticeAfter = (answer: string, notice: string): string =>
  answer.trim() ? `${endsInCode(answer) ? FENCE_END : ''}\n\n${notice}` : notice;

/**
 * Splits Markdown without changing its code: a code block that fits into one piece stays whole, and a longer one is cut
 * at the end of a line, where its fence is closed and opened again.
 */
export function splitMarkdown(text: string, maxLen: number): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > maxLen) {
    const cut = findCut(rest, maxLen);
    const piece = rest.slice(0, cut);
    const isInCode = endsInCode(piece);
    pieces.push(isInCode ? piece.replace(/\n$/, '') + FENCE_END : piece.trimEnd());
    rest = isInCode ? `\`\`\`\n${rest.slice(cut).replace(/^\n/, '')}` : rest.slice(cut).replace(/^\n+/, '');
  }
  return [...pieces, rest].filter((piece) => piece.trim() !== '');
}

/** Where to cut a text that is too long: before a code block, else after a paragraph, a line, a sentence or a word. */
function findCut(text: string, maxLen: number): number {
  const limit = maxLen - FENCE_END.length;
  let code: { from: number; firstLine: number } | undefined;
  let paragraph = 0;
  let line = 0;
  for (;;) {
    const next = text.indexOf('\n', line) + 1 || text.length;
    const content = text.slice(line, next);
    if (next > limit) {
      if (!code && FENCE.test(content)) code = { from: line, firstLine: next };
      break;
    }
    if (FENCE.test(content)) code = code ? undefined : { from: line, firstLine: next };
    if (!code && content.trim() === '') paragraph = next;
    line = next;
  }
  if (code) {
    if (code.from > 0 && codeEnd(text, code.firstLine) - code.from <= maxLen) return code.from;
    return line === code.from || line > code.firstLine ? line || limit : startOf(text, limit).length;
  }
  if (paragraph > limit / 2) return paragraph;
  if (line > 0) return line;
  const start = startOf(text, limit);
  return /^[^]*[。.!！?？;；\s]/.exec(start)?.[0].length ?? start.length;
}

function codeEnd(text: string, from: number): number {
  const fence = /^\s*```.*$/m.exec(text.slice(from));
  return fence ? from + fence.index + fence[0].length : text.length;
}

/** Takes the choices out of a reply. Only the first block counts. */
export function parseChoices(text: string): { body: string; choices: string[] } {
  const [block, inner = ''] = CHOICES_RE.exec(text) ?? [];
  if (block === undefined) return { body: text, choices: [] };
  const choices = inner.split('\n').flatMap((line) => /^[-*]\s+(.*)$/.exec(line.trim())?.[1]?.trim() || []);
  const body = text
    .replace(block, () => '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  return { body, choices };
}

/** The choices of a reply as text, for platforms that show no buttons. A person can type one of them. */
export const listButtons = (buttons?: InlineKeyboard): string =>
  (buttons?.inline_keyboard ?? [])
    .flat()
    .map(({ text }) => `- ${text}`)
    .join('\n');
