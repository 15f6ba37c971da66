/*
 * Runs the throttling hook on fake timers and checks which text it returns before, at and after a
 * redraw.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { useThrottledText } from './use-throttled-text';

afterEach(() => vi.useRealTimers());

test('A growing text is drawn twenty times a second at most, and its end at once', () => {
  vi.useFakeTimers();
  const { result, rerender } = renderHook(({ text, isGrowing }) => useThrottledText(text, isGrowing), {
    initialProps: { text: 'Once', isGrowing: true },
  });
  rerender({ text: 'Once upon', isGrowing: true });
  rerender({ text: 'Once upon a', isGrowing: true });
  expect(result.current).toBe('Once');
  void act(() => vi.advanceTimersByTime(50));
  expect(result.current).toBe('Once upon a');
  rerender({ text: 'Once upon a time', isGrowing: true });
  // The redraw at 50 ms began a new interval, so after 49 ms more the next one is still 1 ms away
  // and the old text has to stand.
  void act(() => vi.advanceTimersByTime(49));
  expect(result.current).toBe('Once upon a');

  rerender({ text: 'Once upon a time.', isGrowing: false });
  expect(result.current).toBe('Once upon a time.');
});
