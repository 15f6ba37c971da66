/*
 * Sends pointer events with chosen screen positions and reads which tooltip is shown once the
 * delay is over.
 */
import { expect, test, vi } from 'vitest';

import { startTooltips } from './tooltips';

test('a tooltip appears where the pointer has moved, and not when the page moves below it while somebody types', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<button data-tip="Save">S</button><button data-tip="Add">A</button>';
  const [save, add] = document.querySelectorAll('button');
  startTooltips();
  const point = (type: string, target: Element, screenX: number) => {
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, screenX, pointerType: 'mouse' }));
    // Longer than the 500 ms before a tooltip appears.
    vi.advanceTimersByTime(600);
    return document.querySelector('[role=tooltip]')?.textContent;
  };
  expect(point('pointerover', save!, 1)).toBe('Save');
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  expect(point('pointerover', document.body, 1)).toBeUndefined();
  // Another element at the same position means that the page has moved, not the pointer.
  expect(point('pointerover', add!, 1)).toBeUndefined();
  expect(point('pointerover', add!, 2)).toBe('Add');
  // Again no movement, but the pointer has left the owner of the open tooltip, so that one is
  // hidden.
  expect(point('pointerover', save!, 2)).toBeUndefined();
  vi.useRealTimers();
});
