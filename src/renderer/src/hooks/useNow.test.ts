/*
 * Follows one reader of the shared clock through ticks, a loss of focus, its return and the
 * unmount, on a fake clock that starts at 0.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';

import { useNow } from './useNow';

const MINUTE = 60_000;

test('the time moves on every minute while the window has the focus, and with the focus', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const { result, unmount } = renderHook(() => useNow());
  const pass = (minutes: number) => act(() => void vi.advanceTimersByTime(minutes * MINUTE));
  pass(0.5);
  expect(result.current).toBe(0);
  // Ends at 3.5 minutes, so the last tick was at 3.
  pass(3);
  expect(result.current).toBe(3 * MINUTE);

  hasFocus.mockReturnValue(false);
  pass(1);
  // The tick at 4 minutes found no focus and set no new timer. The clock now stands at 4.5 + 59.5
  // = 64.
  pass(59.5);
  expect([result.current, vi.getTimerCount()]).toEqual([4 * MINUTE, 0]);
  hasFocus.mockReturnValue(true);
  act(() => void window.dispatchEvent(new Event('focus')));
  expect(result.current).toBe(64 * MINUTE);
  unmount();
  expect(vi.getTimerCount()).toBe(0);
});
