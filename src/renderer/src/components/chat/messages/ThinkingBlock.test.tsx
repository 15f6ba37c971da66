/*
 * Follows the button of a thinking block through streaming, completion and a click, by its label
 * and its aria-expanded.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { ThinkingBlock } from './ThinkingBlock';

// Runs after a failed test as well, so fake timers never leak into the next one.
afterEach(() => vi.useRealTimers());

const look = () => {
  const head = screen.getByRole('button');
  return [head.textContent, head.getAttribute('aria-expanded')];
};

test('A thought is open while it grows, then tells its time, and never begins again', () => {
  vi.useFakeTimers();
  const { rerender } = render(<ThinkingBlock text="Hm" isStreaming />);
  expect(look()).toEqual(['Thinking...', 'true']);
  // 2100 ms are 2.1 seconds, which the block rounds up to 3.
  void act(() => vi.advanceTimersByTime(2100));
  rerender(<ThinkingBlock text="Hm" />);
  expect(look()).toEqual(['Thought for 3 seconds', 'false']);
  rerender(<ThinkingBlock text="Hm" isStreaming />); // a late snapshot of the message
  expect(look()).toEqual(['Thought for 3 seconds', 'false']);
});

test('Closed by the person, it stays closed while it grows', () => {
  const { rerender } = render(<ThinkingBlock text="Hm" isStreaming />);
  fireEvent.click(screen.getByRole('button'));
  // Only a change between active and finished sets the fold, so more text leaves the person's
  // choice alone.
  rerender(<ThinkingBlock text="Hm, well" isStreaming />);
  expect(look()).toEqual(['Thinking...', 'false']);
});

test('Of a thought that nobody watched there is no time to tell', () => {
  render(<ThinkingBlock text="Hm" />);
  expect(look()).toEqual(['Thoughts', 'false']);
});
