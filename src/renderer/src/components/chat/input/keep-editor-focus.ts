/** Elements that handle letter keys themselves. */
const TAKES_LETTERS =
  'input, textarea, select, [contenteditable], [role=combobox], [role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/** Buttons that never take the focus away from the editor. */
const BUTTONS_WITHOUT_FOCUS = '[role=log] button, .composer-extra button';

/** The messages of the conversation. */
const MESSAGES = '[role=log]';
/** The messages, or the empty chat, with all the free space around them. */
const CHAT = '.chat-column';
/** Elements in the chat that have a use for the focus. */
const FOCUSABLE = `${TAKES_LETTERS}, a, button, label, summary, iframe, [tabindex]`;

/**
 * Gives the editor the focus whenever somebody may want to write next: after a click into the chat, when a focused
 * button disappears, and at the latest when somebody types while the focus is elsewhere in the chat. An input method
 * (IME) needs the focus in the editor before the first key press, or that letter is not composed. Returns a function
 * that stops it.
 */
export function keepEditorFocus(editor: HTMLElement): () => void {
  const listening = new AbortController();
  let isUsingMouse = false;
  /** The caret that the last click has left in a message. */
  let clicked: StaticRange | undefined;

  const handleKeyDown = (event: KeyboardEvent) => {
    isUsingMouse = false;
    const isLetter = /^\S$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (!isLetter || event.defaultPrevented) return;
    if (event.target instanceof Element && !event.target.closest(TAKES_LETTERS)) editor.focus();
  };
  const handleMouseDown = (event: MouseEvent) => {
    isUsingMouse = true;
    const isWriting = document.activeElement === editor;
    const target = event.target instanceof Element ? event.target : null;
    if (isWriting && target?.closest(BUTTONS_WITHOUT_FOCUS)) event.preventDefault();
    // A click with Shift selects from the last click on, whose caret the editor's own has replaced.
    if (isWriting && event.shiftKey && clicked?.startContainer.isConnected && target?.closest(MESSAGES))
      getSelection()?.collapse(clicked.startContainer, clicked.startOffset);
  };
  const handleClick = ({ target, defaultPrevented }: MouseEvent) => {
    const isText = target instanceof Element && target.closest(CHAT) && !target.closest(FOCUSABLE);
    if (!isText || defaultPrevented) return;
    // Later, because the browser unselects a text that was clicked only after this event.
    setTimeout(() => {
      const selection = getSelection();
      if (!selection?.isCollapsed || listening.signal.aborted) return;
      // After two clicks in a row the first one may have moved the caret into the editor already.
      if (!editor.contains(selection.anchorNode)) {
        clicked = selection.rangeCount > 0 ? new StaticRange(selection.getRangeAt(0)) : undefined;
      }
      editor.focus({ preventScroll: true });
    });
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
  document.addEventListener('click', handleClick, listening);
  document.addEventListener('focusout', handleFocusOut, listening);
  return () => listening.abort();
}
