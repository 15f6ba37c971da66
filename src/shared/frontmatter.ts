/**
 * Parser for the frontmatter (properties) of notes, memories and skills. Whoever shows, indexes or edits properties reads
 * them here, so that all agree. It understands the YAML that people and other programs write into notes, and takes
 * literally what is no valid YAML ("title: Tea: a story"). A full YAML parser would be ten times as large, too slow for
 * the index, and would drop all properties of a note for one such line.
 */

/** A property with its continuation lines, or comments and blank lines without a key; `text` includes the line breaks. */
export interface Entry {
  key?: string;
  text: string;
}

export interface NoteParts {
  /** A byte-order mark, or nothing. */
  mark: string;
  opening: string;
  /** The lines of the frontmatter; empty without one. */
  properties: string;
  closing: string;
  body: string;
  lineBreak: string;
}

/** `Plain` is what a value without quotes is converted to. */
export type Value<Plain> = string | Plain | (string | Plain)[];

const BYTE_ORDER_MARK = '\uFEFF';

export function splitNote(raw: string): NoteParts {
  const mark = raw.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : '';
  const lineBreak = /\r?\n/.exec(raw)?.[0] ?? '\n';
  const opening = find(/---[ \t]*\r?\n/y, raw, mark.length);
  const closing = opening && find(/^---[ \t]*(?:\r?\n|(?![\s\S]))/gm, raw, opening.end);
  const properties = closing ? raw.slice(opening.end, closing.start) : '';
  const isProse = properties.trim() !== '' && !properties.includes(':'); // "---" is a horizontal rule
  if (!closing || isProse) {
    const line = `---${lineBreak}`;
    return { mark, lineBreak, opening: line, properties: '', closing: line, body: raw.slice(mark.length) };
  }
  const closingLine = raw.slice(closing.start, closing.end);
  return {
    mark,
    lineBreak,
    opening: raw.slice(opening.start, opening.end),
    properties,
    closing: closingLine.endsWith('\n') ? closingLine : closingLine + lineBreak,
    body: raw.slice(closing.end),
  };
}

function find(pattern: RegExp, text: string, from: number): { start: number; end: number } | undefined {
  pattern.lastIndex = from;
  const match = pattern.exec(text);
  return match ? { start: match.index, end: match.index + match[0].length } : undefined;
}

export function splitEntries(properties: string): Entry[] {
  const entries: Entry[] = [];
  let between = ''; // blank lines and comments: part of the value if it continues after them
  let isBlockText = false;
  for (const line of properties.match(/[^\n]*\n|[^\n]+/g) ?? []) {
    const last = entries.at(-1);
    const isText = isBlockText && /^[ \t]+#/.test(line); // no comment
    if (!isText && /^\s*(?:#.*)?$/.test(line.trimEnd())) {
      between += line;
    } else if (last && /^(?:[ \t]|-\s|[\]}])/.test(line)) {
      last.text += between + line;
      between = '';
    } else {
      const colon = line.indexOf(':');
      if (between) entries.push({ text: between });
      entries.push({ key: colon === -1 ? undefined : withoutQuotes(line.slice(0, colon)), text: line });
      between = '';
      isBlockText = BLOCK_TEXT.test(line.slice(colon + 1));
    }
  }
  return between ? [...entries, { text: between }] : entries;
}

const withoutQuotes = (key: string): string => key.trim().replace(/^["']/, '').replace(/["']$/, '');

/**
 * All properties in their order; of a repeated one the last value counts. The keys inside a key ("image: tea.png" below
 * "cover:") stand beside it, unless the note has a property of that name.
 */
export function readProperties<Plain>(
  text: string,
  readPlain: (text: string) => Plain,
): Map<string, Value<Plain>> {
  const properties = new Map<string, Value<Plain>>();
  const entries = splitEntries(text);
  const own = new Set(entries.map(({ key }) => key));
  for (const entry of entries) {
    for (const [key, value] of readEntry(entry, readPlain)) {
      if (key === entry.key || !own.has(key)) properties.set(key, value);
    }
  }
  return properties;
}

/** The property of an entry, followed by the keys inside it. Only values without quotes go through `readPlain`. */
export function readEntry<Plain>(
  { key, text }: Entry,
  readPlain: (text: string) => Plain,
): [key: string, value: Value<Plain>][] {
  if (key === undefined) return [];
  const written = text.slice(text.indexOf(':') + 1).replaceAll('\r\n', '\n');
  const [blockStart, style] = BLOCK_TEXT.exec(written) ?? [];
  if (blockStart !== undefined) {
    const lines = written.slice(blockStart.length);
    return [[key, style === '>' ? fold(lines) : withoutIndentation(lines)]];
  }
  const value = splitComments(written).text.replace(ANCHOR, '');
  if (!INNER_KEYS.test(value)) return [[key, readValue(value, readPlain)]];
  const lines = value.split('\n').map((line) => line.trimStart()); // the deeper levels as well
  return [[key, ''], ...splitEntries(lines.join('\n')).flatMap((inner) => readEntry(inner, readPlain))];
}

const QUOTED = String.raw`"[^"\\]*(?:\\[^][^"\\]*)*"|'[^']*(?:''[^']*)*'`;
const WHOLLY_QUOTED = new RegExp(`^(?:${QUOTED})$`);
const LIST_ITEM = new RegExp(String.raw`\s*(?:${QUOTED})\s*(?=,|$)|[^,]+`, 'g');
/** "# " begins a comment, "#work" is a tag. Quotes count only where a value begins: "it's" has none. */
const QUOTED_OR_COMMENT = new RegExp(String.raw`(?<![^\s[,])(?:${QUOTED})|(?:^|\s)(#(?:[^\S\n].*)?)$`, 'gm');
/** "title: >-" or "title: |", and the text on the lines below. */
const BLOCK_TEXT = /^[ \t]*([>|])[-+\d]*[ \t]*(?:#.*)?\r?\n/;
const INNER_KEYS = /^[^\S\n]*\n\s*(?!["'[{]|-\s)[^\s:][^:\n]*:(?:\s|$)/;
/** "&name", to which other properties may refer. */
const ANCHOR = /^[ \t]*&\S+[ \t]*(?=\n)/;

export function splitComments(value: string): { text: string; comments: string[] } {
  const comments: string[] = [];
  if (!value.includes('#')) return { text: value, comments };
  const text = value.replace(QUOTED_OR_COMMENT, (part, comment?: string) => {
    if (comment === undefined) return part;
    comments.push(comment);
    return '';
  });
  return { text, comments };
}

function readValue<Plain>(text: string, readPlain: (text: string) => Plain): Value<Plain> {
  const read = (part: string) => readScalar(part.trim(), readPlain);
  const value = text.trim();
  const isLink = /^\[\[(?!\[)/.test(value); // "[[Home]]"
  if (value.startsWith('[') && value.endsWith(']') && !isLink) {
    return (value.slice(1, -1).match(LIST_ITEM) ?? ['']).map(read);
  }
  const isBelow = /^\s*\n/.test(text);
  const list = isBelow && /^-(?!\S)/.test(value) ? 0 : value.search(/(?<=\n)-(?!\S)/);
  return list === -1
    ? read(value)
    : value
        .slice(list)
        .split(/^[ \t]*-(?!\S)/m)
        .slice(1)
        .map(read);
}

function readScalar<Plain>(text: string, readPlain: (text: string) => Plain): string | Plain {
  if (!WHOLLY_QUOTED.test(text)) return text === 'null' || text === '~' ? '' : readPlain(fold(text));
  const inner = text.slice(1, -1);
  return text.startsWith("'") ? fold(inner).replaceAll("''", "'") : readEscapes(inner);
}

/** Joins the lines of a text; a blank line begins a new paragraph. */
const fold = (text: string): string =>
  text.includes('\n')
    ? text
        .split('\n')
        .map((line) => line.trim())
        .join('\n')
        .trim()
        .replace(/\n+/g, ({ length }) => '\n'.repeat(length - 1) || ' ')
    : text;

function withoutIndentation(text: string): string {
  const indentation = /^[ \t]*(?=\S)/m.exec(text)?.[0] ?? '';
  return text
    .split('\n')
    .map((line) => (line.startsWith(indentation) ? line.slice(indentation.length) : line.trim()))
    .join('\n')
    .trimEnd();
}

const ESCAPE = /\\(?:x([\da-fA-F]{2})|u([\da-fA-F]{4})|U(000[\da-fA-F]{5})|([nrt"\\/ ]))/g;
const CONTROLS: Record<string, string> = { n: '\n', r: '\r', t: '\t' };

/** Unknown escapes stay as they are, such as those in "C:\Users". */
function readEscapes(text: string): string {
  if (!text.includes('\\')) return fold(text);
  const lines = text.replace(/(\\[^\n])|\\\n\s*/g, '$1'); // a backslash at the end of a line joins it to the next one
  return fold(lines).replace(ESCAPE, (_escape, x?: string, u?: string, long?: string, letter = '') => {
    const code = x ?? u ?? long;
    return code === undefined
      ? (CONTROLS[letter] ?? letter)
      : String.fromCodePoint(Number.parseInt(code, 16));
  });
}
