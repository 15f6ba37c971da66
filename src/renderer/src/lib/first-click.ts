import type { MouseEvent } from 'react';

/**
 * For buttons that come to stand where another one has just been pressed: the second half of a double click was meant for
 * that one. Keys press as often as they like.
 */
export const onFirstClick =
  (act: (event: MouseEvent) => void) =>
  (event: MouseEvent): void => {
    if (event.detail <= 1) act(event);
  };
