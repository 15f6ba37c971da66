const FIRST_PAUSE_MS = 5_000;
const LONGEST_PAUSE_MS = 5 * 60_000;

/** Exponential backoff for what has failed, e.g. because the network came up later than the program. */
export class Retries<Key extends string> {
  private readonly retries = new Map<Key, { pauseMs: number; timer?: ReturnType<typeof setTimeout> }>();

  constructor(private readonly retry: (key: Key) => void) {}

  schedule(key: Key): void {
    const earlier = this.retries.get(key);
    if (earlier?.timer) return;
    const pauseMs = earlier ? Math.min(earlier.pauseMs * 2, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS;
    const retry = { pauseMs, timer: setTimeout(() => this.run(key), pauseMs) };
    this.retries.set(key, retry);
  }

  private run(key: Key): void {
    const { pauseMs = FIRST_PAUSE_MS } = this.retries.get(key) ?? {};
    this.retries.set(key, { pauseMs });
    this.retry(key);
  }

  /** Cancels the timer and resets the backoff. */
  cancel(key: Key): void {
    clearTimeout(this.retries.get(key)?.timer);
    this.retries.delete(key);
  }

  cancelAll(): void {
    for (const key of this.retries.keys()) this.cancel(key);
  }
}
