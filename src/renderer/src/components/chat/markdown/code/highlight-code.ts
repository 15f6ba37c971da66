/** Code as the highlighter marks it: texts, and stretches with a class that code.css gives a colour. */
export type MarkedCode = (string | { look: string; children: MarkedCode })[];

export interface HighlightRequest {
  id: number;
  code: string;
  language: string;
}

const CACHED_RESULTS = 200;
/** So much code would take seconds to mark and to draw; it stays plain. */
const MAX_LENGTH = 200_000;

let worker: Worker | undefined;
let lastId = 0;
const waiting = new Map<number, (marked: MarkedCode) => void>();
const results = new Map<string, MarkedCode>();

const keyOf = (code: string, language: string) => `${language}\n${code}`;

/** What is known already, so that code which was on screen before is drawn in colour at once. */
export const getHighlighted = (code: string, language: string): MarkedCode | undefined =>
  results.get(keyOf(code, language));

/** Marks code in a thread of its own: long code must not hold up the window. */
export async function highlightCode(code: string, language: string): Promise<MarkedCode> {
  if (!language || code.length > MAX_LENGTH) return [code];
  const marked = getHighlighted(code, language) ?? (await ask(code, language));
  results.delete(keyOf(code, language)); // what was asked for last is forgotten last
  results.set(keyOf(code, language), marked);
  if (results.size > CACHED_RESULTS) results.delete(results.keys().next().value!);
  return marked;
}

function ask(code: string, language: string): Promise<MarkedCode> {
  worker ??= startWorker();
  const request: HighlightRequest = { id: ++lastId, code, language };
  worker.postMessage(request);
  return new Promise((resolve) => waiting.set(request.id, resolve));
}

function startWorker(): Worker {
  const started = new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module' });
  started.addEventListener('message', ({ data }: MessageEvent<{ id: number; marked: MarkedCode }>) => {
    waiting.get(data.id)?.(data.marked);
    waiting.delete(data.id);
  });
  return started;
}
