/*
 * Checks on a fake clock that use postpones the rest: a key at 20 s moves it from 30 s to 50 s.
 */
import { expect, test, vi } from 'vitest';

import { isResting, startResting } from './resting';

test('the page rests half a minute after it was last used', () => {
  vi.useFakeTimers();
  const use = () => dispatchEvent(new KeyboardEvent('keydown'));
  startResting();
  vi.advanceTimersByTime(20_000);
  use();
  vi.advanceTimersByTime(29_000);
  expect(isResting()).toBe(false);
  vi.advanceTimersByTime(1000);
  // No timer may keep running while the page rests; the next key starts one again.
  expect([isResting(), vi.getTimerCount()]).toEqual([true, 0]);
  use();
  expect(isResting()).toBe(false);
});
