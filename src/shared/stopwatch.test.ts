/*
 * Compares three ways of measuring time while the fake clock runs on, is set back and jumps ahead.
 */
import { expect, onTestFinished, test, vi } from 'vitest';

import { ageOf, startAgeing, startStopwatch } from './stopwatch';

const HOUR = 3_600_000;

test('a stopwatch ignores a clock that is set, and what grows old does so while the computer sleeps', () => {
  vi.useFakeTimers({ now: 10 * HOUR });
  onTestFinished(() => void vi.useRealTimers());
  const [elapsed, age] = [startStopwatch(), startAgeing()];
  const measure = () => [elapsed(), age(), ageOf(10 * HOUR)];
  vi.advanceTimersByTime(500);
  expect(measure()).toEqual([500, 500, 500]);
  // Only the date moves. `age` takes the larger of -1 hour and the 500 ms of its stopwatch, so it
  // does not shrink.
  vi.setSystemTime(9 * HOUR);
  expect(measure()).toEqual([500, 500, -HOUR]);
  vi.setSystemTime(12 * HOUR); // as after sleep, during which timers stand still
  expect(measure()).toEqual([500, 2 * HOUR, 2 * HOUR]);
});
