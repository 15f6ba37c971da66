/** Where letters have a meaning of their own. */
const TAKES_LETTERS =
  'input, textarea, select, [contenteditable], [role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/**
 * Whoever types while the chat is on screen writes the message, whatever has been clicked in between: a card that
 * opened a preview, a fold, a button that copies. Answers how to end this.
 */
export function keepTyping(editor: HTMLElement): () => void {
  const listening = new AbortController();
  const takeLetter = (event: KeyboardEvent) => {
    const isLetter = /^\S$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (!isLetter || event.defaultPrevented) return;
    if (event.target instanceof Element && !event.target.closest(TAKES_LETTERS)) editor.focus();
  };
  // An input method needs the field before the first letter, so a button of a message does not even take the focus.
  const keepFocus = (event: MouseEvent) => {
    const isWriting = document.activeElement === editor;
    if (isWriting && event.target instanceof Element && event.target.closest('[role=log] button')) {
      event.preventDefault();
    }
  };
  document.addEventListener('keydown', takeLetter, listening);
  document.addEventListener('mousedown', keepFocus, listening);
  return () => listening.abort();
}
