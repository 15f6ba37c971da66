import type { KeyboardEvent } from 'react';

const rowsOf = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>('[data-row]')];
const faceOf = (row: HTMLElement | undefined) => row?.querySelector('button');

/** The arrow keys go from row to row; to the right they open a group, to the left they close it. */
export function moveThroughRows(event: KeyboardEvent<HTMLElement>): void {
  if (event.target instanceof HTMLInputElement) return;
  const rows = rowsOf(event.currentTarget);
  const place = rows.findIndex((row) => row.contains(document.activeElement));
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const before = { ArrowRight: 'false', ArrowLeft: 'true' }[event.key];
  if (step) faceOf(rows[place + step])?.focus();
  else if (before && before === faceOf(rows[place])?.ariaExpanded) faceOf(rows[place])?.click();
  else return;
  event.preventDefault();
}

/** Where the keyboard enters the list: at the conversation on screen, or at the first row in view. */
export function enterRows(list: HTMLElement): void {
  const { top } = list.getBoundingClientRect();
  const rows = rowsOf(list);
  const current = rows.find((row) => row.querySelector('[aria-current]'));
  faceOf(current ?? rows.find((row) => row.getBoundingClientRect().top >= top))?.focus();
}

/** The key of the row that an element stands on. */
export const rowKeyOf = (element: Element): string | undefined =>
  element.closest<HTMLElement>('[data-row]')?.dataset.row;

/** Leaves the view where it is. False when there is no such row. */
export function focusRowByKey(list: HTMLElement, key: string): boolean {
  const face = faceOf(rowsOf(list).find((row) => row.dataset.row === key));
  face?.focus({ preventScroll: true });
  return Boolean(face);
}

/** A button on a row goes when the focus leaves the row. What opens from it can give the focus back to the row itself. */
export const focusRowOf = (button: Element): void =>
  faceOf(button.closest<HTMLElement>('[data-row]') ?? undefined)?.focus({ preventScroll: true });
