import { ANY_CHIP, findChips } from './chips';
import { BEHIND_CHIP } from './invisible-marks';

/** Input methods take these keys to switch the language. */
const MODIFIER = /^(Shift|Control|Alt|Meta|CapsLock)/;

/**
 * Lets an input method (IME) compose a word directly behind a chip. Some of them, such as Fcitx, keep the caret before
 * the letters that they compose. The browser takes that place for the inside of the chip, which is not editable, and no
 * key works any more. So an invisible character goes between the two at the first key press: when the composition has
 * started, it is too late.
 */
export function composeBehindChip(event: KeyboardEvent): void {
  const selection = getSelection();
  if (event.isComposing || !selection?.rangeCount) return;
  const range = selection.getRangeAt(0);
  if (event.keyCode !== 229) return stepBeforeMark(selection, range);
  if (event.ctrlKey || event.altKey || event.metaKey || MODIFIER.test(event.code)) return;
  const chips = findChips(event.currentTarget as Element);
  // A composition does not replace a selected chip, and would fail as well.
  if (chips.some((chip) => range.intersectsNode(chip))) document.execCommand('delete');
  if (isBehindChip(selection.getRangeAt(0))) document.execCommand('insertText', false, BEHIND_CHIP);
}

function isBehindChip({ startContainer, startOffset }: Range): boolean {
  const before =
    startContainer instanceof Text
      ? startOffset === 0 && startContainer.previousSibling
      : startContainer.childNodes[startOffset - 1];
  return before instanceof Element && before.matches(ANY_CHIP);
}

/** Otherwise Backspace and the arrow keys would need a second press there, without any effect of the first one. */
function stepBeforeMark(selection: Selection, { collapsed, startContainer, startOffset }: Range): void {
  const isBehindMark =
    startContainer instanceof Text && startContainer.data.slice(0, startOffset).endsWith(BEHIND_CHIP);
  if (collapsed && isBehindMark) selection.collapse(startContainer, startOffset - 1);
}
