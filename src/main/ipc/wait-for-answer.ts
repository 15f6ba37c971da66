/**
 * Callbacks of the pending questions, by call id. Whoever receives the person's reply calls the callback with it. Null for
 * an unattended run, which can ask nobody.
 */
export type PendingAnswers<Answer> = Map<string, (answer: Answer) => void> | null;

interface WaitOptions {
  /**
   * Shows the question to the person. Called again for each page that loads while it is open, then with the time of the
   * first call (epoch milliseconds).
   */
  ask: (askedAt?: number) => void;
  timeoutMs: number;
  /** Aborts the wait. */
  signal?: AbortSignal;
}

/** For each callback a promise that resolves when its question is over. */
const endings = new WeakMap<object, Promise<unknown>>();

/** Shows each open question once more. */
const repeats = new Set<() => void>();

/** Begins the time limit of an open question anew, by its call id. */
const restarts = new Map<string, () => void>();

/** For a person who is still writing the answer. */
export const keepWaiting = (callId: string): void => restarts.get(callId)?.();

/** For a page that has just loaded: the events that showed the open questions went to the page before it. */
export function repeatOpenQuestions(): void {
  for (const repeat of repeats) repeat();
}

/** Shows a question and waits for the person's answer. Returns undefined after a timeout or an abort, or without anybody to ask. */
export async function waitForAnswer<Answer>(
  pending: PendingAnswers<Answer>,
  callId: string,
  { ask, timeoutMs, signal }: WaitOptions,
): Promise<Answer | undefined> {
  if (!pending) return undefined;
  // Queue for equal ids: some endpoints number the calls of each conversation anew, and an answer is for one of them.
  for (let other = pending.get(callId); other; other = pending.get(callId)) await endings.get(other);
  if (signal?.aborted) return undefined;

  let settle = (_answer?: Answer) => {};
  const answer = new Promise<Answer | undefined>((resolve) => (settle = resolve));
  const giveUp = () => settle();
  const timer = setTimeout(giveUp, timeoutMs);
  const restart = () => void timer.refresh();
  signal?.addEventListener('abort', giveUp);
  pending.set(callId, settle);
  restarts.set(callId, restart);
  endings.set(settle, answer);
  const askedAt = Date.now();
  const repeat = () => ask(askedAt);
  repeats.add(repeat);
  ask();
  try {
    return await answer;
  } finally {
    repeats.delete(repeat);
    if (restarts.get(callId) === restart) restarts.delete(callId);
    clearTimeout(timer);
    signal?.removeEventListener('abort', giveUp);
    pending.delete(callId);
  }
}
