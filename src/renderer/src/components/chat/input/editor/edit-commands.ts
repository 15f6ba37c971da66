import { toStylePixels } from '../../../../lib/style-pixels';
import { ANY_CHIP, findChips, NON_BREAKING_SPACE } from './chips';
import { cutIntoBlocks } from './cut-into-blocks';

/** Space below the caret after scrolling to it, in pixels. */
const MARGIN = 10;

/*
 * All edits use document.execCommand: only its changes share one undo history with typed text. It works on the
 * selection in the focused element.
 */

/** Inserts text at the caret as if it had been typed. */
export function insertPlainText(editor: HTMLElement, text: string): void {
  editor.focus();
  const [first = '', ...others] = cutIntoBlocks(text).map(toHtml);
  document.execCommand('insertHTML', false, first + others.map((block) => `<div>${block}</div>`).join(''));
  scrollToCaret(editor);
}

/** Unlike typing, an edit command leaves the scroll position as it is. */
function scrollToCaret(editor: HTMLElement): void {
  if (editor.scrollHeight <= editor.clientHeight) return;
  const { focusNode } = getSelection() ?? {};
  const line = focusNode instanceof Element ? focusNode : focusNode?.parentElement;
  // The caret has no rectangle of its own in an empty line.
  const caret = getSelection()?.getRangeAt(0).getClientRects()[0] ?? line?.getBoundingClientRect();
  const frame = editor.getBoundingClientRect();
  if (caret && caret.bottom > frame.bottom)
    editor.scrollTop += toStylePixels(caret.bottom - frame.bottom) + MARGIN;
}

/** An empty last line of a block is invisible without a <br>. */
const toHtml = (text: string): string => escapeHtml(text) + (/(^|\n)$/.test(text) ? '<br>' : '');

const escapeHtml = (text: string): string =>
  text.replace(/[&<>]/g, (character) => ({ '&': '&amp;', '<': '&lt;' })[character] ?? '&gt;');

/** Replaces a range with a chip and a spacer, and puts the caret after both. */
export function insertChip(editor: HTMLElement, chip: HTMLElement, spacer: string, range: Range): void {
  select(editor, range);
  const before = new Set(findChips(editor, ANY_CHIP));
  document.execCommand('insertHTML', false, chip.outerHTML + spacer);
  // The browser merges the spacer with the text after it and puts the caret behind both, so the caret is set again.
  const inserted = findChips(editor, ANY_CHIP).find((found) => !before.has(found));
  const next = inserted?.nextSibling;
  if (next instanceof Text) getSelection()?.collapse(next, Math.min(spacer.length, next.length));
}

/** Collapsed range at the end of the last line. */
export function endOf(editor: HTMLElement): Range {
  let line = editor;
  while (line.lastChild instanceof HTMLDivElement) line = line.lastChild;
  const range = document.createRange();
  range.selectNodeContents(line);
  range.collapse(false);
  return range;
}

/** Also removes the spacer after the chip. */
export function removeChip(editor: HTMLElement, chip: HTMLElement): void {
  const range = document.createRange();
  range.selectNode(chip);
  const next = chip.nextSibling;
  if (next instanceof Text && next.data === NON_BREAKING_SPACE) range.setEndAfter(next);
  removeRange(editor, range);
}

export function eraseEditor(editor: HTMLElement): void {
  const range = document.createRange();
  range.selectNodeContents(editor);
  removeRange(editor, range);
}

export function removeRange(editor: HTMLElement, range: Range): void {
  select(editor, range);
  document.execCommand('delete');
}

export function select(editor: HTMLElement, range: Range): void {
  editor.focus(); // first, because focusing restores an earlier selection
  const selection = getSelection();
  selection?.removeAllRanges();
  selection?.addRange(range);
}
