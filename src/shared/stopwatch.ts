/** Gives the milliseconds since it was started. */
export type Stopwatch = () => number;

/**
 * Measures a duration, a pause or a time limit with a monotonic clock. `Date.now()` is for dates alone: when the clock is set
 * back by an hour, a wait that was measured with it lasts an hour longer. Like timers, a stopwatch stands still while the
 * computer sleeps.
 */
export function startStopwatch(): Stopwatch {
  const startedAt = performance.now();
  return () => Math.round(performance.now() - startedAt);
}

/** A stopwatch that also counts while the computer sleeps, for what grows old meanwhile, such as an access token. */
export function startAgeing(): Stopwatch {
  const startedAt = Date.now();
  const elapsed = startStopwatch();
  return () => Math.max(ageOf(startedAt), elapsed());
}

/** A stopwatch for the time since something that has not happened yet. */
export const NEVER: Stopwatch = () => Infinity;

/** The age of something with a date, such as a file. It is wrong, or even negative, when the clock was. */
export const ageOf = (date: number): number => Date.now() - date;
