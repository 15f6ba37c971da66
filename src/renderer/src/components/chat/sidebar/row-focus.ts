import type { KeyboardEvent } from 'react';

const rowsOf = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>('[data-row]')];
const buttonOf = (row: HTMLElement | undefined) => row?.querySelector('button');

/** Keyboard navigation: the arrow keys move the focus from row to row; right expands a group, left collapses it. */
export function moveThroughRows(event: KeyboardEvent<HTMLElement>): void {
  if (event.target instanceof HTMLInputElement) return;
  const rows = rowsOf(event.currentTarget);
  const place = rows.findIndex((row) => row.contains(document.activeElement));
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const before = { ArrowRight: 'false', ArrowLeft: 'true' }[event.key];
  if (step) buttonOf(rows[place + step])?.focus();
  else if (before && before === buttonOf(rows[place])?.ariaExpanded) buttonOf(rows[place])?.click();
  else return;
  event.preventDefault();
}

/** Focuses a row when the keyboard focus enters the list: the conversation on screen, or the first row in view. */
export function enterRows(list: HTMLElement): void {
  const { top } = list.getBoundingClientRect();
  const rows = rowsOf(list);
  const current = rows.find((row) => row.querySelector('[aria-current]'));
  buttonOf(current ?? rows.find((row) => row.getBoundingClientRect().top >= top))?.focus();
}

/** From the search field, the down key goes past the tags to the first conversation that was found. */
export function enterFoundRows(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'ArrowDown') return;
  const first = event.currentTarget.closest('.list-column')?.querySelector<HTMLElement>('[data-activity]');
  buttonOf(first ?? undefined)?.focus();
  event.preventDefault();
}

/** The key of the row that contains an element. */
export const rowKeyOf = (element: Element): string | undefined =>
  element.closest<HTMLElement>('[data-row]')?.dataset.row;

/** Focuses a row without scrolling. False when there is no such row. */
export function focusRowByKey(list: HTMLElement, key: string): boolean {
  const button = buttonOf(rowsOf(list).find((row) => row.dataset.row === key));
  button?.focus({ preventScroll: true });
  return Boolean(button);
}

/**
 * Focuses the row of an action button. The button disappears when the focus leaves the row, so a dialog that it opens
 * can only return the focus to the row itself.
 */
export const focusRowOf = (button: Element): void =>
  buttonOf(button.closest<HTMLElement>('[data-row]') ?? undefined)?.focus({ preventScroll: true });
