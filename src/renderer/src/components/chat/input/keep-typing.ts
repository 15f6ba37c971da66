/** Where letters have a meaning of their own. */
const TAKES_LETTERS =
  'input, textarea, select, [contenteditable], [role=combobox], [role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/** Pressed in passing, while one writes. */
const BUTTONS_ON_THE_WAY = '[role=log] button, .composer-extra button';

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
  // An input method needs the field before the first letter, so these buttons do not even take the focus.
  const keepFocus = (event: MouseEvent) => {
    const isWriting = document.activeElement === editor;
    const isOnTheWay = event.target instanceof Element && event.target.closest(BUTTONS_ON_THE_WAY);
    if (isWriting && isOnTheWay) event.preventDefault();
  };
  document.addEventListener('keydown', takeLetter, listening);
  document.addEventListener('mousedown', keepFocus, listening);
  return () => listening.abort();
}
