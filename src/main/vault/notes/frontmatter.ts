import { FAILURES, errorOf } from '../../../shared/failures';
import { type Entry, readProperties, splitEntries, splitNote } from '../../../shared/frontmatter';

/** The frontmatter (properties) of a note: each value is a text or a list of texts. */
export type Frontmatter = Record<string, string | string[]>;

export interface ParsedFrontmatter {
  frontmatter: Frontmatter;
  /** The text after the frontmatter, or the whole text when there is none. */
  body: string;
}

/** Values to write. Null and undefined remove the property. */
export type FrontmatterValues = Record<string, unknown>;

export function parseFrontmatter(raw: string): ParsedFrontmatter {
  const { properties, body } = splitNote(raw);
  return { frontmatter: Object.fromEntries(readProperties(properties, (text) => text)), body };
}

/** A blank line right below the first rule, a heading "##", or a list below a blank line, also with a heading "#" between them. */
const SIGN_OF_TEXT = /^[^\S\n]*\n|(?:^|\n)##+ |\n[^\S\n]*\n(?:#.*\n)*- /;

/**
 * The properties at the beginning of a text that is to become a note, and what stands below them. Models also put a letter or an
 * interview between two horizontal rules, or forget the rule below the properties: all of it stays text, unless each line has a name
 * of its own and nothing else shows a text.
 */
export function splitNewText(raw: string): { entries: Entry[]; body: string } {
  const { properties, body } = splitNote(raw);
  const entries = splitEntries(properties);
  const lines = entries.filter(({ text }) => !/^\s*(?:#|$)/.test(text)); // neither comments nor blank lines
  const names = new Set(lines.filter(({ text }) => /^["']?\p{L}.*:/u.test(text)).map(({ key }) => key));
  const isText = names.size === 0 || names.size < lines.length || SIGN_OF_TEXT.test(properties);
  return isText ? { entries: [], body: raw } : { entries, body };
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
  const block = splitNote(raw);
  if (block.properties.startsWith('{')) throw errorOf(FAILURES.foreignProperties); // JSON, which no line may follow
  let entries = splitEntries(block.properties);
  for (const [key, value] of Object.entries(changes)) {
    const entry = { key, text: formatLine(key, value) + block.lineBreak };
    const last = entries.findLastIndex((other) => other.key === key); // for duplicate keys the last one counts
    if (!isPresent(value)) entries = entries.filter((other) => other.key !== key);
    else entries = last === -1 ? [...entries, entry] : entries.with(last, entry);
  }
  const after = entries.map(({ text }) => text).join('');
  if (after === block.properties) return raw;
  return block.mark + (after.trim() === '' ? '' : block.opening + after + block.closing) + block.body;
}

/** The text after the frontmatter. */
export const readBody = (raw: string): string => splitNote(raw).body;

/** Replaces the text after the frontmatter, which stays unchanged. */
export function replaceBody(raw: string, body: string): string {
  const { mark, opening, properties, closing } = splitNote(raw);
  return mark + (properties === '' ? '' : opening + properties + closing) + body;
}

/** Adds the properties that a note does not have, line by line as they are written. */
export function addEntries(raw: string, entries: Entry[]): string {
  const { mark, opening, properties, closing, body } = splitNote(raw);
  const missing = entries.filter(({ key = '' }) => !findProperty(raw, key)).map(({ text }) => text);
  return mark + opening + properties + missing.join('') + closing + body;
}

/** A property as it is written, with all its lines. */
export const findProperty = (raw: string, key: string): Entry | undefined =>
  splitEntries(splitNote(raw).properties).findLast((entry) => entry.key === key);

/**
 * Word count: each Chinese character is one word, other words are separated by spaces. Code and links are not counted.
 */
export function countWords(text: string): number {
  const prose = removeCode(readBody(text))
    .replace(/!?\[[^\n[\]]*\]\([^\n()]*\)/g, '')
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
