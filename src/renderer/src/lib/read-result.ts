import { isRecord } from '../../../shared/values';

/**
 * Parsers for tool results. A result is normally a JSON object, but it can be any JSON or plain text. Nothing here
 * throws, so that components can parse while they render.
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

/** For double-encoded results: JSON text within JSON text. */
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

/** A field as text that can be rendered, whatever it holds; empty when it is missing. */
export function shownText(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value);
  } catch {
    return '…'; // nested too deeply
  }
}
