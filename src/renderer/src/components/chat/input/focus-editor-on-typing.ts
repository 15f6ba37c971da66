/** Elements that handle letter keys themselves. */
const TAKES_LETTERS =
  'input, textarea, select, [contenteditable], [role=combobox], [role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/** Buttons that never take the focus away from the editor. */
const BUTTONS_WITHOUT_FOCUS = '[role=log] button, .composer-extra button';

/**
 * Focuses the editor when somebody types while the focus is elsewhere in the chat, e.g. on a card or a copy button
 * that was clicked, and when the focused button disappears. Returns a function that stops it.
 */
export function focusEditorOnTyping(editor: HTMLElement): () => void {
  const listening = new AbortController();
  let isUsingMouse = false;
  const handleKeyDown = (event: KeyboardEvent) => {
    isUsingMouse = false;
    const isLetter = /^\S$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (!isLetter || event.defaultPrevented) return;
    if (event.target instanceof Element && !event.target.closest(TAKES_LETTERS)) editor.focus();
  };
  // An IME needs the focus in the editor before the first key press, so these buttons do not take it at all.
  const handleMouseDown = (event: MouseEvent) => {
    isUsingMouse = true;
    const isWriting = document.activeElement === editor;
    const isPassiveButton = event.target instanceof Element && event.target.closest(BUTTONS_WITHOUT_FOCUS);
    if (isWriting && isPassiveButton) event.preventDefault();
  };
  // Without a focus the page ignores what is pasted or typed with an IME. With the mouse only: after a key press, its
  // repetition could send the draft.
  const handleFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (!isUsingMouse || relatedTarget || !(target instanceof Element) || target.closest(TAKES_LETTERS))
      return;
    setTimeout(() => {
      const isGone = !target.checkVisibility() && document.activeElement === document.body;
      if (isGone && !listening.signal.aborted) editor.focus();
    });
  };
  document.addEventListener('keydown', handleKeyDown, listening);
  document.addEventListener('mousedown', handleMouseDown, listening);
  document.addEventListener('focusout', handleFocusOut, listening);
  return () => listening.abort();
}
