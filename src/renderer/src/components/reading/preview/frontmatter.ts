import { readProperties, splitNote, type Value } from '../../../../../shared/frontmatter';

export type PropertyValue = Value<string | number | boolean>;
export type Properties = ReadonlyMap<string, PropertyValue>;
export type PropertyType = 'boolean' | 'number' | 'list' | 'date' | 'text';

/** Splits a note into its properties (frontmatter) and its body; without properties all of it is body. */
export function extractFrontmatter(content: string): { properties: Properties | null; body: string } {
  const { properties, body } = splitNote(content);
  return { properties: properties === '' ? null : parseYAMLFrontmatter(properties), body };
}

export const parseYAMLFrontmatter = (text: string): Properties => readProperties(text, readPlain);

function readPlain(text: string): string | number | boolean {
  if (text === 'true' || text === 'false') return text === 'true';
  const number = Number(text);
  // A phone number or a long order number is no amount: none of its digits may be lost.
  const isCode = /^(?:\+|-?0\d)/.test(text) || Math.abs(number) > Number.MAX_SAFE_INTEGER;
  return text === '' || isCode || Number.isNaN(number) ? text : number;
}

export function getPropertyType(value: PropertyValue): PropertyType {
  if (Array.isArray(value)) return 'list';
  if (typeof value !== 'string') return typeof value === 'number' ? 'number' : 'boolean';
  return /^\d{4}-\d{2}-\d{2}(?:$|[T ]\d{2}:\d{2})/.test(value) ? 'date' : 'text';
}
