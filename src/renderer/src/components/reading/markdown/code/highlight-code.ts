import { LimitedCache } from '../../../../lib/limited-cache';
import { makeTimedWorker } from '../../../../lib/timed-worker';
import type { CodeLines } from './code-lines';

export interface HighlightRequest {
  code: string;
  language: string;
}

/** Characters of all highlighted code in the cache. */
const MOST_CHARACTERS = 2_000_000;
/** Longer code is not highlighted: it would take seconds. */
const MAX_LENGTH = 200_000;
/** Timeout, because some grammars need minutes for text that is no code. */
const TIMEOUT_MS = 5000;

/** Web worker, so that long code does not block the window. */
const highlighter = makeTimedWorker<CodeLines[]>(
  () => new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module' }),
  TIMEOUT_MS,
);
const results = new LimitedCache<CodeLines[]>(MOST_CHARACTERS, (groups) =>
  groups.reduce((length, { text }) => length + text.length, 1),
);

/** Cached result, so that code that was on screen before is highlighted at once. */
export const getHighlighted = (code: string, language: string): CodeLines[] | undefined =>
  results.get(`${language}\n${code}`);

/** Code that is still being written does not belong there: it would push out what is finished. */
export const keepHighlighted = (code: string, language: string, groups: CodeLines[]): void => {
  results.set(`${language}\n${code}`, groups);
};

/** Highlights code, or takes it from the cache. Returns an empty list when it would take too long. */
export async function highlightCode(code: string, language: string): Promise<CodeLines[]> {
  if (!language || code.length > MAX_LENGTH) return [];
  const request: HighlightRequest = { code, language };
  return getHighlighted(code, language) ?? (await highlighter.ask(request)) ?? [];
}
