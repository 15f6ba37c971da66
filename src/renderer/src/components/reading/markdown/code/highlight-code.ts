import { makeTimedWorker } from '../../../../lib/timed-worker';
import type { CodeLines } from './code-lines';

export interface HighlightRequest {
  code: string;
  language: string;
}

const CACHED_RESULTS = 200;
/** Longer code is not highlighted: it would take seconds. */
const MAX_LENGTH = 200_000;
/** Timeout, because some grammars need minutes for text that is no code. */
const TIMEOUT_MS = 5000;

/** Web worker, so that long code does not block the window. */
const highlighter = makeTimedWorker<CodeLines[]>(
  () => new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module' }),
  TIMEOUT_MS,
);
const results = new Map<string, CodeLines[]>();

/** Cached result, so that code that was on screen before is highlighted at once. */
export const getHighlighted = (code: string, language: string): CodeLines[] | undefined =>
  results.get(`${language}\n${code}`);

/** Highlights code through an LRU cache. Returns an empty list when it would take too long. */
export async function highlightCode(code: string, language: string): Promise<CodeLines[]> {
  if (!language || code.length > MAX_LENGTH) return [];
  const key = `${language}\n${code}`;
  const request: HighlightRequest = { code, language };
  const groups = results.get(key) ?? (await highlighter.ask(request)) ?? [];
  results.delete(key); // LRU cache: the entry moves to the end
  results.set(key, groups);
  if (results.size > CACHED_RESULTS) results.delete(results.keys().next().value!);
  return groups;
}
