import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { useThrottledText } from './use-throttled-text';

afterEach(() => vi.useRealTimers());

test('A growing text appears a frame later, however long the window has been open', () => {
  vi.useFakeTimers();
  vi.advanceTimersByTime(3_600_000);
  const { result, rerender } = renderHook(({ text, isGrowing }) => useThrottledText(text, isGrowing), {
    initialProps: { text: 'Once', isGrowing: true },
  });
  rerender({ text: 'Once upon', isGrowing: true });
  rerender({ text: 'Once upon a', isGrowing: true });
  expect(result.current).toBe('Once');
  void act(() => vi.advanceTimersByTime(20));
  expect(result.current).toBe('Once upon a');

  rerender({ text: 'Once upon a time.', isGrowing: false });
  expect(result.current).toBe('Once upon a time.');
});
