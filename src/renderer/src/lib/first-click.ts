import type { MouseEvent } from 'react';

/**
 * Ignores the second click of a double click. For buttons that appear where another one has just been clicked, such as
 * "Delete" in a list whose next row moves up; key presses always count.
 */
export const onFirstClick =
  (act: (event: MouseEvent) => void) =>
  (event: MouseEvent): void => {
    if (event.detail <= 1) act(event);
  };

/**
 * The second click of a double click selects a word. When the first one pressed a button that is gone since, the word
 * is one that happens to stand in its place.
 */
export function keepDoubleClicksFromSelecting(): void {
  let pressed: Element | null = null;
  const handleMouseDown = (event: globalThis.MouseEvent) => {
    if (event.detail > 1 && pressed && !pressed.isConnected) return event.preventDefault();
    pressed = event.target instanceof Element ? event.target.closest('button') : null;
  };
  addEventListener('mousedown', handleMouseDown, { capture: true });
}
