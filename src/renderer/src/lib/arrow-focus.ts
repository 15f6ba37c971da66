import type { KeyboardEvent } from 'react';

/** Keyboard navigation for a column of buttons: the arrow keys move the focus, as Tab does. */
export function moveFocusWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const buttons = [...event.currentTarget.querySelectorAll('button')];
  const place = buttons.findIndex((button) => button === document.activeElement);
  if (!step || place < 0) return;
  event.preventDefault();
  buttons[place + step]?.focus();
}
