/** The properties at the head of a note as the program reads them: a text or a list of texts, one line each. */
export type Frontmatter = Record<string, string | string[]>;

export interface ParsedFrontmatter {
  frontmatter: Frontmatter;
  /** Everything after the block, or the whole text when there is none. */
  body: string;
}

/** Values to write; null and undefined mean that there is no such property. */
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

/** Writes a new block. In notes that people wrote, `editFrontmatter` keeps what this plain form cannot hold. */
export function serializeFrontmatter(values: FrontmatterValues, body: string): string {
  const lines = Object.entries(values)
    .filter(([, value]) => isPresent(value))
    .map(([key, value]) => formatLine(key, value));
  return lines.length === 0 ? body : ['---', ...lines, '---', body].join('\n');
}

/**
 * Changes the named properties and leaves every other line as it stands: comments, nested and folded values, line
 * endings. A property that becomes null or undefined goes, with the lines that continue it; a new one comes last.
 */
export function editFrontmatter(raw: string, changes: FrontmatterValues): string {
  const block = findBlock(raw);
  let entries = block.entries;
  for (const [key, value] of Object.entries(changes)) {
    const entry = { key, text: formatLine(key, value) + block.lineBreak };
    const last = entries.findLastIndex((other) => other.key === key); // when a line is repeated, the last one counts
    if (!isPresent(value)) entries = entries.filter((other) => other.key !== key);
    else entries = last === -1 ? [...entries, entry] : entries.with(last, entry);
  }
  const before = textOf(block.entries);
  const after = textOf(entries);
  if (after === before) return raw;
  return block.mark + (after.trim() === '' ? '' : block.opening + after + block.closing) + block.body;
}

/** The text below the properties. */
export const readBody = (raw: string): string => findBlock(raw).body;

/** Puts another text below the properties, which stay as they stand. */
export function replaceBody(raw: string, body: string): string {
  const { mark, opening, entries, closing } = findBlock(raw);
  return mark + (entries.length === 0 ? '' : opening + textOf(entries) + closing) + body;
}

/** The tags of a note in whichever form they were written: in brackets, as a plain text, or one to a line. */
export function readTags(raw: string): string[] {
  const entry = findBlock(raw).entries.findLast(({ key }) => key === 'tags');
  if (!entry) return [];
  const [value = '', ...lines] = entry.text
    .slice(entry.text.indexOf(':') + 1)
    .split('\n')
    .map((line) => line.replace(/(?:^|\s)#\s.*$/, '').trim()); // "# " begins a comment, "#work" is a tag
  const items = lines.filter((line) => line.startsWith('-')).map((line) => line.slice(1));
  const inline = [value, ...lines].join(' ').trim();
  const tags = inline.startsWith('[')
    ? parseList(inline.slice(1).replace(/\]$/, ''))
    : [value, ...items].map(unquote);
  return tags.filter((tag) => tag !== '');
}

/** A Chinese character is a word; everything else counts by the gaps. Code and links count nothing. */
export function countWords(text: string): number {
  const prose = removeCode(parseFrontmatter(text).body)
    // A link, or else the rest of a line without one: "[[[[…" would be searched again from every bracket.
    .replace(/!?\[[^\n\]]*(?:\](?!\()[^\n\]]*)*\]\([^)\n]*\)|(\[.*)/g, '$1')
    .replace(/[#*>\-_|]/g, '');
  return prose.match(/[\u4e00-\u9fff]|[^\s\u4e00-\u9fff]+/g)?.length ?? 0;
}

export const removeCode = (text: string): string =>
  text.replace(/```[\s\S]*?```/g, '').replace(/`[^`]*`/g, '');

const isPresent = (value: unknown): boolean => value !== null && value !== undefined;

/** A line break or a double quote inside a value would end it early, and a line "---" the whole block. */
function formatLine(key: string, value: unknown): string {
  const onOneLine = (part: unknown) => String(part).replace(/[\r\n]+/g, ' ');
  const text = Array.isArray(value)
    ? `[${value.map((item) => `"${onOneLine(item).replaceAll('"', "'")}"`).join(', ')}]`
    : onOneLine(value);
  return `${onOneLine(key)}: ${text}`;
}

const parseValue = (value: string): string | string[] =>
  value.startsWith('[') && value.endsWith(']') ? parseList(value.slice(1, -1)) : value;

const parseList = (items: string): string[] => items.split(',').map(unquote);

const unquote = (text: string): string => text.trim().replace(/^["']/, '').replace(/["']$/, '');

function find(pattern: RegExp, text: string, from: number): { start: number; end: number } | undefined {
  pattern.lastIndex = from;
  const match = pattern.exec(text);
  return match ? { start: match.index, end: match.index + match[0].length } : undefined;
}

/** A property with the lines that continue it, or lines that belong to none; `text` includes the line breaks. */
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
 * Where the properties of a note stand, for changing them. Wider than what `parseFrontmatter` accepts (a closing
 * line may end the file, for example), since a second block in front of the first would hide all of that one.
 */
function findBlock(raw: string): Block {
  const mark = raw.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : '';
  const lineBreak = /\r?\n/.exec(raw)?.[0] ?? '\n';
  const opening = find(/---[ \t]*\r?\n/y, raw, mark.length);
  const closing = opening && find(/^---[ \t]*(?:\r?\n|(?![\s\S]))/gm, raw, opening.end);
  const properties = closing ? raw.slice(opening.end, closing.start) : '';
  const isProse = properties.trim() !== '' && !properties.includes(':'); // below a rule that begins the page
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
  let between = ''; // blank lines and comments: part of the value when more of it follows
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
