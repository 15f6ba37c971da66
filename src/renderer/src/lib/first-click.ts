import type { MouseEvent } from 'react';

/**
 * Ignores the second click of a double click. For buttons that appear where another one has just been clicked; key
 * presses always count.
 */
export const onFirstClick =
  (act: (event: MouseEvent) => void) =>
  (event: MouseEvent): void => {
    if (event.detail <= 1) act(event);
  };
