import type { KeyboardEvent } from 'react';

const rowsOf = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>('[data-row]')];
const focusRow = (row: HTMLElement | undefined) => row?.querySelector('button')?.focus();

/** The arrow keys go from row to row, open and close groups. */
export function moveThroughRows(event: KeyboardEvent<HTMLElement>): void {
  if (event.target instanceof HTMLInputElement) return;
  const rows = rowsOf(event.currentTarget);
  const place = rows.findIndex((row) => row.contains(document.activeElement));
  const isExpanded = rows[place]?.querySelector('button')?.ariaExpanded;
  if (event.key === 'ArrowDown') focusRow(rows[place + 1]);
  else if (event.key === 'ArrowUp') focusRow(rows[place - 1]);
  else if (event.key === 'ArrowRight' && isExpanded === 'false')
    rows[place]?.querySelector('button')?.click();
  else if (event.key === 'ArrowLeft' && isExpanded === 'true') rows[place]?.querySelector('button')?.click();
  else return;
  event.preventDefault();
}

/** Where the keyboard enters the list: at the conversation on screen, or at the first row in view. */
export function enterRows(list: HTMLElement): void {
  const { top } = list.getBoundingClientRect();
  const rows = rowsOf(list);
  const current = rows.find((row) => row.querySelector('[aria-current]'));
  focusRow(current ?? rows.find((row) => row.getBoundingClientRect().top >= top));
}

/** The key of the row that an element stands on. */
export const rowKeyOf = (element: Element): string | undefined =>
  element.closest<HTMLElement>('[data-row]')?.dataset.row;

export const focusRowByKey = (list: HTMLElement, key: string): void =>
  focusRow(rowsOf(list).find((row) => row.dataset.row === key));
