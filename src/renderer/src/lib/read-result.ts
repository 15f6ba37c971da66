import { isRecord } from '../../../shared/values';

/**
 * What a tool answers is normally a JSON record, but it can be any JSON at all, or a plain text. Nothing here throws, so
 * that a card can read while it is drawn.
 */

/** Undefined for a text that is no JSON. */
export function parseJson(text: string | undefined): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Some answers arrive as JSON text within JSON text. */
export function parseNestedJson(text: string | undefined): unknown {
  const value = parseJson(text);
  return typeof value === 'string' ? parseJson(value) : value;
}

export const parseRecord = (text: string | undefined): Record<string, unknown> | undefined =>
  recordOrNothing(parseJson(text));

export const parseMaybeDoubleEncodedObject = (
  text: string | undefined,
): Record<string, unknown> | undefined => recordOrNothing(parseNestedJson(text));

const recordOrNothing = (value: unknown) => (isRecord(value) ? value : undefined);

export const listOr = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** A field as a text that can be drawn, whatever it holds; empty for none. */
export function shownText(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value);
  } catch {
    return '…'; // nested too deeply
  }
}
