import { isScalar, isSeq, parseDocument, type Scalar } from 'yaml';

import { findProperty, type Frontmatter, type ParsedFrontmatter, parseFrontmatter } from './frontmatter';

/**
 * Properties in the forms of YAML that the line-based `parseFrontmatter` cannot read: tags one per line, folded texts.
 * Most other programs write tags one per line.
 */

/** Like `parseFrontmatter`, but with the tags and the title in every form that people use. */
export function parseNote(raw: string): ParsedFrontmatter {
  const parsed = parseFrontmatter(raw);
  const { title, tags } = parsed.frontmatter;
  const better: Frontmatter = {};
  const isUnread = (tag: string) => /^(?:$|["'[>|&#]|(?:~|null)$)|["\]]/.test(tag);
  if ([tags ?? []].flat().some(isUnread)) better.tags = readTags(raw);
  if (typeof title === 'string' && /^[>|]/.test(title)) better.title = readFoldedText(raw, 'title') ?? title;
  return { ...parsed, frontmatter: { ...parsed.frontmatter, ...better } };
}

export const readTags = (raw: string): string[] => parseTags(findProperty(raw, 'tags') ?? 'tags:') ?? [];

/** "# " begins a comment, "#work" is a tag. */
const QUOTED_OR_COMMENT = /(?<![^\s[,])(["'])(?:(?!\1).)*\1|(?:^|\s)#\s.*$/g;
const QUOTED_OR_PLAIN_ITEM = /\s*(["'])(?:(?!\1).)*\1\s*(?=,|$)|[^,]+/g;
/** Escapes, folded texts, anchors, aliases, tags of types and nested values. */
const NEEDS_YAML = /\\|''|:\s|(?:^|[\s,[:])[>|&*!{]/;

/**
 * Reads the property `tags` with all its lines: a list in brackets, a plain text, or one item per line. Undefined when it
 * is neither.
 */
export function parseTags(property: string): string[] | undefined {
  const text = property.slice(property.indexOf(':') + 1);
  if (NEEDS_YAML.test(text)) return parseWithYaml(text);
  const [value = '', ...lines] = text
    .split(/\r?\n/)
    .map((line) => line.replace(QUOTED_OR_COMMENT, (part, quote) => (quote ? part : '')).trim());
  const items = lines.filter((line) => line.startsWith('-')).map((line) => line.slice(1));
  const inline = [value, ...lines].join(' ').trim();
  const tags = inline.startsWith('[')
    ? (inline.slice(1).replace(/\]$/, '').match(QUOTED_OR_PLAIN_ITEM) ?? []).map(unquote)
    : [...(/^["']/.test(value) ? [unquote(value)] : splitTags(value)), ...items.map(unquote)]; // "tags: a, b"
  return tags.filter((tag) => tag !== '');
}

/** The comments of a property, which a new value would otherwise remove. */
export const commentsIn = (property: string): string =>
  property
    .split(/\r?\n/)
    .flatMap((line) => [...line.matchAll(QUOTED_OR_COMMENT)])
    .flatMap(([part, quote]) => (quote ? [] : part.trim()))
    .join(' ');

function parseWithYaml(value: string): string[] | undefined {
  const node = parseValue(`tags:${value}`, 'tags');
  if (isScalar(node))
    return textsOf([node])?.flatMap((text) => (node.type?.startsWith('QUOTE') ? text : splitTags(text)));
  return isSeq(node) ? textsOf(node.items)?.filter((tag) => tag !== '') : undefined;
}

const textsOf = (nodes: unknown[]): string[] | undefined =>
  nodes.every((node): node is Scalar => isScalar(node))
    ? nodes.map(({ value }) => String(value).trim())
    : undefined;

function readFoldedText(raw: string, key: string): string | undefined {
  const node = parseValue(findProperty(raw, key) ?? '', key);
  return isScalar(node) ? String(node.value).replace(/\s+/g, ' ').trim() : undefined;
}

function parseValue(text: string, key: string): unknown {
  const document = parseDocument(text, { schema: 'failsafe', logLevel: 'silent' }); // all values stay texts
  return document.errors.length === 0 ? document.get(key, true) : undefined;
}

/** Splits "a, b" and "#a #b". Other programs write "null" or "~" where there are none. */
const splitTags = (text: string): string[] =>
  text
    .replace(/^(?:~|null)$/i, '')
    .split(/,|\s(?=#)/)
    .map(unquote)
    .filter((tag) => tag !== '');

const unquote = (text: string): string => text.trim().replace(/^["']/, '').replace(/["']$/, '');
