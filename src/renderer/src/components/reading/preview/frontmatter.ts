import { createLogger } from '../../../lib/logger';

const log = createLogger('note-preview');

type PropertyScalar = string | number | boolean;
export type PropertyValue = PropertyScalar | PropertyScalar[];
export type Properties = ReadonlyMap<string, PropertyValue>;
export type PropertyType = 'boolean' | 'number' | 'list' | 'date' | 'text';

/** Splits a note into its properties (frontmatter) and its body; without properties all of it is body. */
export function extractFrontmatter(content: string): { properties: Properties | null; body: string } {
  const text = content.replace(/^\uFEFF/, ''); // the byte-order mark that some editors write
  const opening = /^---[^\S\n]*\n/.exec(text);
  const closing = /\r?\n---[^\S\n]*\n/g;
  closing.lastIndex = opening?.[0].length ?? 0;
  const end = opening && closing.exec(text);
  if (!end) return { properties: null, body: text };
  try {
    const properties = parseYAMLFrontmatter(text.slice(opening[0].length, end.index));
    return { properties, body: text.slice(closing.lastIndex) };
  } catch (error) {
    log.error('Failed to parse frontmatter:', error);
    return { properties: null, body: text };
  }
}

/** Simple YAML parser for the flat properties of notes, line by line; it ignores everything else. */
export function parseYAMLFrontmatter(text: string): Properties {
  const properties = new Map<string, PropertyValue>();
  let key: string | undefined;
  let list: PropertyScalar[] = [];
  for (const line of joinBlockTexts(text).split('\n')) {
    if (/^\s*(?:#|$)/.test(line)) continue;
    const [, item] = /^\s*-\s*(.*)$/.exec(line) ?? [];
    if (key !== undefined && item !== undefined) {
      list.push(readScalar(item.trim()));
      properties.set(key, list);
      continue;
    }
    const [, name, value] = /^([^:]+):(.*)$/.exec(line) ?? [];
    if (name === undefined || value === undefined) continue;
    key = name.trim();
    list = [];
    properties.set(key, readValue(value.trim()));
  }
  return properties;
}

/** A text that continues on the lines below its key, "title: >-" or "title: |". */
const BLOCK_TEXT = /^([^\s#-][^:\n]*:)[^\S\n]*[>|][-+\d]*[^\S\n]*\n((?:[^\S\n]+.*(?:\n|$)|[^\S\n]*\n)*)/gm;

/** Puts such texts on the line of their key, in quotes, so that each property is a line. */
const joinBlockTexts = (text: string): string =>
  text
    .replace(/\r\n?/g, '\n')
    .replace(
      BLOCK_TEXT,
      (_found, key: string, lines: string) => `${key} "${lines.trim().replace(/\s*\n\s*/g, ' ')}"\n`,
    );

function readValue(text: string): PropertyValue {
  if (!text.startsWith('[') || !text.endsWith(']')) return readScalar(text);
  return text
    .slice(1, -1)
    .split(',')
    .map((piece) => readScalar(piece.trim()));
}

function readScalar(text: string): PropertyScalar {
  if (/^(["']).*\1$/.test(text)) return text.slice(1, -1);
  if (text === 'true' || text === 'false') return text === 'true';
  return text === '' || Number.isNaN(Number(text)) ? text : Number(text);
}

export function getPropertyType(value: PropertyValue): PropertyType {
  if (Array.isArray(value)) return 'list';
  if (typeof value !== 'string') return typeof value === 'number' ? 'number' : 'boolean';
  return /^\d{4}-\d{2}-\d{2}(?:$|[T ]\d{2}:\d{2})/.test(value) ? 'date' : 'text';
}
