import type { CodeLines } from './code-lines';

export interface HighlightRequest {
  id: number;
  code: string;
  language: string;
}

const CACHED_RESULTS = 200;
/** So much code would take seconds; it stays plain. */
const MAX_LENGTH = 200_000;

let worker: Worker | undefined;
let lastId = 0;
const waiting = new Map<number, (groups: CodeLines[]) => void>();
const results = new Map<string, CodeLines[]>();

/** What is known already, so that code which was on screen before is drawn in colour at once. */
export const getHighlighted = (code: string, language: string): CodeLines[] | undefined =>
  results.get(`${language}\n${code}`);

/** Highlights code in a thread of its own: long code must not hold up the window. */
export async function highlightCode(code: string, language: string): Promise<CodeLines[]> {
  if (!language || code.length > MAX_LENGTH) return [];
  const key = `${language}\n${code}`;
  const groups = results.get(key) ?? (await ask(code, language));
  results.delete(key); // what was asked for last is forgotten last
  results.set(key, groups);
  if (results.size > CACHED_RESULTS) results.delete(results.keys().next().value!);
  return groups;
}

function ask(code: string, language: string): Promise<CodeLines[]> {
  worker ??= startWorker();
  const request: HighlightRequest = { id: ++lastId, code, language };
  worker.postMessage(request);
  return new Promise((resolve) => waiting.set(request.id, resolve));
}

function startWorker(): Worker {
  const started = new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module' });
  started.addEventListener('message', ({ data }: MessageEvent<{ id: number; groups: CodeLines[] }>) => {
    waiting.get(data.id)?.(data.groups);
    waiting.delete(data.id);
  });
  return started;
}
