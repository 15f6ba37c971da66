import { isRecord } from '../../shared/values';

/** Parses the arguments of a tool call as the model wrote them; undefined when they are no JSON object. */
export function parseArguments(text = ''): Record<string, unknown> | undefined {
  if (!text.trim()) return {}; // a tool without parameters
  try {
    const value: unknown = JSON.parse(text);
    if (typeof value === 'string') return parseArguments(value); // written as JSON twice
    return value === null ? {} : isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
