import { makeTimedWorker } from '../../../../lib/timed-worker';
import type { CodeLines } from './code-lines';

export interface HighlightRequest {
  code: string;
  language: string;
}

const CACHED_RESULTS = 200;
/** So much code would take seconds; it stays plain. */
const MAX_LENGTH = 200_000;
/** Some grammars need minutes for letters that are no code. */
const LONGEST_MS = 5000;

/** Long code must not hold up the window. */
const highlighter = makeTimedWorker<CodeLines[]>(
  () => new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module' }),
  LONGEST_MS,
);
const results = new Map<string, CodeLines[]>();

/** What is known already, so that code which was on screen before is drawn in colour at once. */
export const getHighlighted = (code: string, language: string): CodeLines[] | undefined =>
  results.get(`${language}\n${code}`);

/** The code with its colours; without any when that would take too long. */
export async function highlightCode(code: string, language: string): Promise<CodeLines[]> {
  if (!language || code.length > MAX_LENGTH) return [];
  const key = `${language}\n${code}`;
  const request: HighlightRequest = { code, language };
  const groups = results.get(key) ?? (await highlighter.ask(request)) ?? [];
  results.delete(key); // what was asked for last is forgotten last
  results.set(key, groups);
  if (results.size > CACHED_RESULTS) results.delete(results.keys().next().value!);
  return groups;
}
