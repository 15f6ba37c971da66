import { afterEach, expect, test, vi } from 'vitest';

import { playForAWhile } from './play-for-a-while';

afterEach(() => vi.useRealTimers());

/** An animation with two seconds a cycle, as the browser plays it. */
function fakeAnimation(iterations: number) {
  const start = performance.now();
  const timing = { iterations };
  const effect = {
    getTiming: () => timing,
    // Derived from the clock, so advancing the timers also moves the animation on by a cycle every
    // two seconds.
    getComputedTiming: () => ({ currentIteration: Math.floor((performance.now() - start) / 2000) }),
    updateTiming: (change: { iterations: number }) => Object.assign(timing, change),
  };
  return { effect, currentTime: 0, play: vi.fn() };
}

test('endless animations end with their cycle after half a minute, and play on under the pointer', () => {
  vi.useFakeTimers();
  const [endless, once] = [fakeAnimation(Infinity), fakeAnimation(1)];
  const element = document.createElement('div');
  element.getAnimations = () => [endless, once] as unknown as Animation[];
  playForAWhile(element);

  vi.advanceTimersByTime(29_900);
  expect(endless.effect.getTiming().iterations).toBe(Infinity);
  vi.advanceTimersByTime(1000);
  // At 30 s, 15 cycles are complete and the 16th has begun: 15 + 1.
  expect(endless.effect.getTiming().iterations).toBe(16);

  element.dispatchEvent(new Event('pointerenter'));
  vi.advanceTimersByTime(60_000);
  expect(endless.effect.getTiming().iterations).toBe(Infinity);
  element.dispatchEvent(new Event('pointerleave'));
  // The half minute is long over, so the wait is 0, but it is still a timer that has to run. At
  // 90.9 s the current iteration is 45, hence 46.
  vi.advanceTimersByTime(0);
  expect(endless.effect.getTiming().iterations).toBe(46);

  expect(once.effect.getTiming().iterations).toBe(1);
});
