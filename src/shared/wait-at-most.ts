import { FAILURES, errorOf } from './failures';
const LONGEST_TIMER_MS = 2 ** 31 - 1;

/**
 * Adds a timeout and an abort signal to a promise: rejects when one of them comes first. The work itself is not
 * cancelled.
 */
export function waitAtMost<T>(
  { limitMs, signal }: { limitMs: number; signal?: AbortSignal },
  work: Promise<T>,
  what: string,
): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const stop = () => reject(new Error(`${what} was stopped`));
    const timer = setTimeout(
      () => reject(errorOf(FAILURES.timedOut, { work: what, n: Math.floor(limitMs / 1000) })),
      Math.min(limitMs, LONGEST_TIMER_MS),
    );
    signal?.addEventListener('abort', stop);
    if (signal?.aborted) stop();
    work.then(resolve, reject).finally(() => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
    });
  });
}

/**
 * Waits for work that may go on by itself after the time limit. Returns whether it has ended before. With a signal the
 * time begins when that is aborted.
 */
export function endsWithin(limitMs: number, work: Promise<unknown>, stopped?: AbortSignal): Promise<boolean> {
  return new Promise((resolve, reject) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const startTimer = () => (timer = setTimeout(resolve, limitMs, false));
    stopped?.addEventListener('abort', startTimer);
    if (!stopped || stopped.aborted) startTimer();
    work
      .then(() => resolve(true), reject)
      .finally(() => {
        clearTimeout(timer);
        stopped?.removeEventListener('abort', startTimer);
      });
  });
}
