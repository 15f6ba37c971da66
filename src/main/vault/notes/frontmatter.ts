import { FOREIGN_PROPERTIES } from '../../../shared/unwritable-note';

/** The frontmatter (properties) of a note, parsed line by line: each value is a text or a list of texts. */
export type Frontmatter = Record<string, string | string[]>;

export interface ParsedFrontmatter {
  frontmatter: Frontmatter;
  /** The text after the frontmatter, or the whole text when there is none. */
  body: string;
}

/** Values to write. Null and undefined remove the property. */
export type FrontmatterValues = Record<string, unknown>;

const BYTE_ORDER_MARK = '\uFEFF';

export function parseFrontmatter(raw: string): ParsedFrontmatter {
  const start = raw.startsWith(BYTE_ORDER_MARK) ? 1 : 0;
  const opening = find(/---\r?\n(?!---\r?\n)/y, raw, start);
  const closing = opening && find(/\r?\n---\r?\n/g, raw, opening.end);
  if (!closing) return { frontmatter: {}, body: raw };

  const values = new Map<string, string | string[]>();
  for (const line of raw.slice(opening.end, closing.start).split('\n')) {
    const colon = line.indexOf(':');
    if (colon !== -1) values.set(line.slice(0, colon).trim(), parseValue(line.slice(colon + 1).trim()));
  }
  return { frontmatter: Object.fromEntries(values), body: raw.slice(closing.end) };
}

/**
 * Serializes a new frontmatter block. To change an existing note, use `editFrontmatter`, which keeps what this simple
 * form cannot represent.
 */
export function serializeFrontmatter(values: FrontmatterValues, body: string): string {
  const lines = Object.entries(values)
    .filter(([, value]) => isPresent(value))
    .map(([key, value]) => formatLine(key, value));
  return lines.length === 0 ? body : ['---', ...lines, '---', body].join('\n');
}

/**
 * Changes the given properties and keeps every other line unchanged: comments, nested and folded values, line endings.
 * Null or undefined removes a property with its continuation lines; a new property is added at the end.
 */
export function editFrontmatter(raw: string, changes: FrontmatterValues): string {
  const block = findBlock(raw);
  if (block.entries[0]?.text.startsWith('{')) throw new Error(FOREIGN_PROPERTIES); // JSON, which no line may follow
  let entries = block.entries;
  for (const [key, value] of Object.entries(changes)) {
    const entry = { key, text: formatLine(key, value) + block.lineBreak };
    const last = entries.findLastIndex((other) => other.key === key); // for duplicate keys the last one counts
    if (!isPresent(value)) entries = entries.filter((other) => other.key !== key);
    else entries = last === -1 ? [...entries, entry] : entries.with(last, entry);
  }
  const before = textOf(block.entries);
  const after = textOf(entries);
  if (after === before) return raw;
  return block.mark + (after.trim() === '' ? '' : block.opening + after + block.closing) + block.body;
}

/** The text after the frontmatter. */
export const readBody = (raw: string): string => findBlock(raw).body;

/** Replaces the text after the frontmatter, which stays unchanged. */
export function replaceBody(raw: string, body: string): string {
  const { mark, opening, entries, closing } = findBlock(raw);
  return mark + (entries.length === 0 ? '' : opening + textOf(entries) + closing) + body;
}

/** A property as it is written, with all its lines. */
export const findProperty = (raw: string, key: string): string | undefined =>
  findBlock(raw).entries.findLast((entry) => entry.key === key)?.text;

/**
 * Word count: each Chinese character is one word, other words are separated by spaces. Code and links are not counted.
 */
export function countWords(text: string): number {
  const prose = removeCode(parseFrontmatter(text).body)
    // Matches a link, or else the rest of the line, which is kept. Without that alternative, "[[[[…" would take
    // quadratic time.
    .replace(/!?\[[^\n\]]*(?:\](?!\()[^\n\]]*)*\]\([^)\n]*\)|(\[.*)/g, '$1')
    .replace(/[#*>\-_|]/g, '');
  return prose.match(/[\u4e00-\u9fff]|[^\s\u4e00-\u9fff]+/g)?.length ?? 0;
}

export const removeCode = (text: string): string =>
  text.replace(/```[\s\S]*?```/g, '').replace(/`[^`]*`/g, '');

const isPresent = (value: unknown): boolean => value !== null && value !== undefined;

/**
 * Escapes a value: a line break or double quote would end it early, and a line "---" would end the whole frontmatter.
 */
function formatLine(key: string, value: unknown): string {
  return `${onOneLine(key)}: ${Array.isArray(value) ? formatList(value) : onOneLine(value)}`;
}

export const formatList = (items: unknown[]): string =>
  `[${items.map((item) => `"${onOneLine(item).replaceAll('"', "'")}"`).join(', ')}]`;

const onOneLine = (part: unknown): string => String(part).replace(/[\r\n]+/g, ' ');

const parseValue = (value: string): string | string[] =>
  value.startsWith('[') && value.endsWith(']') ? parseList(value.slice(1, -1)) : value;

const parseList = (items: string): string[] => items.split(',').map(unquote);

const unquote = (text: string): string => text.trim().replace(/^["']/, '').replace(/["']$/, '');

function find(pattern: RegExp, text: string, from: number): { start: number; end: number } | undefined {
  pattern.lastIndex = from;
  const match = pattern.exec(text);
  return match ? { start: match.index, end: match.index + match[0].length } : undefined;
}

/**
 * A property with its continuation lines, or comments and blank lines without a key; `text` includes the line breaks.
 */
interface Entry {
  key?: string;
  text: string;
}

interface Block {
  /** A byte-order mark, or nothing. */
  mark: string;
  opening: string;
  entries: Entry[];
  closing: string;
  body: string;
  lineBreak: string;
}

const textOf = (entries: Entry[]): string => entries.map(({ text }) => text).join('');

/**
 * Finds the frontmatter for editing. Accepts more than `parseFrontmatter`, for example a closing line at the end of the
 * file, because a second block before an unrecognised one would hide all of its properties.
 */
function findBlock(raw: string): Block {
  const mark = raw.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : '';
  const lineBreak = /\r?\n/.exec(raw)?.[0] ?? '\n';
  const opening = find(/---[ \t]*\r?\n/y, raw, mark.length);
  const closing = opening && find(/^---[ \t]*(?:\r?\n|(?![\s\S]))/gm, raw, opening.end);
  const properties = closing ? raw.slice(opening.end, closing.start) : '';
  const isProse = properties.trim() !== '' && !properties.includes(':'); // "---" is a horizontal rule
  if (!closing || isProse) {
    const line = `---${lineBreak}`;
    return { mark, lineBreak, opening: line, entries: [], closing: line, body: raw.slice(mark.length) };
  }
  const closingLine = raw.slice(closing.start, closing.end);
  return {
    mark,
    lineBreak,
    opening: raw.slice(opening.start, opening.end),
    entries: splitEntries(properties),
    closing: closingLine.endsWith('\n') ? closingLine : closingLine + lineBreak,
    body: raw.slice(closing.end),
  };
}

function splitEntries(block: string): Entry[] {
  const entries: Entry[] = [];
  let between = ''; // blank lines and comments: part of the value if it continues after them
  for (const line of block.match(/[^\n]*\n/g) ?? []) {
    const last = entries.at(-1);
    if (/^\s*(?:#.*)?$/.test(line.trimEnd())) {
      between += line;
    } else if (last && /^(?:[ \t]|-\s|[\]}])/.test(line)) {
      last.text += between + line;
      between = '';
    } else {
      const colon = line.indexOf(':');
      if (between) entries.push({ text: between });
      entries.push({ key: colon === -1 ? undefined : unquote(line.slice(0, colon)), text: line });
      between = '';
    }
  }
  return between ? [...entries, { text: between }] : entries;
}
