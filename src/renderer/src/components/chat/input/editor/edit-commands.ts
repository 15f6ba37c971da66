import { ANY_CHIP, findChips, NON_BREAKING_SPACE } from './chips';
import { cutIntoBlocks } from './cut-into-blocks';

/*
 * Every change of the text goes through the browser's own editing commands: only these can be undone and redone in one
 * line with what was typed. They work on what is selected where the focus is.
 */

/** Puts text at the caret as if it had been typed. */
export function insertPlainText(editor: HTMLElement, text: string): void {
  editor.focus();
  const [first = '', ...others] = cutIntoBlocks(text).map(toHtml);
  document.execCommand('insertHTML', false, first + others.map((block) => `<div>${block}</div>`).join(''));
}

/** A line that ends a block needs something in it to be seen. */
const toHtml = (text: string): string => escapeHtml(text) + (/(^|\n)$/.test(text) ? '<br>' : '');

const escapeHtml = (text: string): string =>
  text.replace(/[&<>]/g, (character) => ({ '&': '&amp;', '<': '&lt;' })[character] ?? '&gt;');

/** Puts a chip and the blank behind it in the place of a range, and the caret after both. */
export function insertChip(editor: HTMLElement, chip: HTMLElement, spacer: string, range: Range): void {
  select(editor, range);
  const before = new Set(findChips(editor, ANY_CHIP));
  document.execCommand('insertHTML', false, chip.outerHTML + spacer);
  // The browser joins the blank with the text that follows, and leaves the caret behind all of it.
  const inserted = findChips(editor, ANY_CHIP).find((found) => !before.has(found));
  const next = inserted?.nextSibling;
  if (next instanceof Text) getSelection()?.collapse(next, Math.min(spacer.length, next.length));
}

/** Behind the last character of the last line. */
export function endOf(editor: HTMLElement): Range {
  let line = editor;
  while (line.lastChild instanceof HTMLDivElement) line = line.lastChild;
  const range = document.createRange();
  range.selectNodeContents(line);
  range.collapse(false);
  return range;
}

/** Takes the blank along that came with the chip. */
export function removeChip(editor: HTMLElement, chip: HTMLElement): void {
  const range = document.createRange();
  range.selectNode(chip);
  const next = chip.nextSibling;
  if (next instanceof Text && next.data === NON_BREAKING_SPACE) range.setEndAfter(next);
  select(editor, range);
  document.execCommand('delete');
}

export function eraseEditor(editor: HTMLElement): void {
  const range = document.createRange();
  range.selectNodeContents(editor);
  select(editor, range);
  document.execCommand('delete');
}

export function select(editor: HTMLElement, range: Range): void {
  editor.focus(); // first, for that brings back an earlier selection
  const selection = getSelection();
  selection?.removeAllRanges();
  selection?.addRange(range);
}
