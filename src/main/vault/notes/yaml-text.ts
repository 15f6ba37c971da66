import { parse } from 'yaml';

/**
 * Quotes a text that YAML would not read as it stands, such as "Topic: AI" or "C #1". One such line makes all properties
 * of a note unreadable for other programs. Everything else is returned unchanged.
 */
export function quoteForYaml(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(toListItem);
  if (typeof value !== 'string') return value;
  const text = withoutControls(value).trim();
  if (text === '' || isReadPlain(text)) return text;
  // Simple readers, this program's among them, only remove the quotes, so a style without escapes is preferred.
  if (!/["\\]/.test(text)) return `"${text}"`;
  return text.includes("'") ? JSON.stringify(text) : `'${text}'`;
}

/** The items of a list always stand in double quotes, where a backslash begins an escape. */
export const toListItem = (item: unknown): string =>
  withoutControls(String(item)).replaceAll('\\', '/').replaceAll('"', "'");

/** Line breaks and other control characters, which YAML forbids, come with copied texts and from web pages. */
const withoutControls = (text: string): string => text.replace(/\p{Cc}+/gu, ' ');

/** The parser takes seconds for a long row of brackets, so longer texts are always quoted. */
const MAX_PARSED_CHARS = 1000;

function isReadPlain(text: string): boolean {
  if (text.length > MAX_PARSED_CHARS) return false;
  try {
    const { key } = parse(`key: ${text}`, { logLevel: 'error' });
    return key !== null && typeof key !== 'object' && String(key) === text;
  } catch {
    return false;
  }
}
