import { isEditorEmpty } from './editor/extract-editor-content';

/** Pixels, as in the browser. */
const LINE = 40;
const PAGE = 0.875;

/** How far a key scrolls, given the height of the view and of its content. */
const STEPS: Partial<Record<string, (view: number, content: number) => number>> = {
  PageUp: (view) => -PAGE * view,
  PageDown: (view) => PAGE * view,
  ArrowUp: () => -LINE,
  ArrowDown: () => LINE,
  Home: (_view, content) => -content,
  End: (_view, content) => content,
};

/**
 * Scrolls the conversation with the keys that have no use in the editor: the editor has the focus also while somebody
 * only reads. Returns whether it has done so.
 */
export function scrollMessagesByKey(editor: HTMLElement, event: KeyboardEvent): boolean {
  const { key, shiftKey, altKey } = event;
  const step = STEPS[key];
  const messages = document.querySelector('[role=log]');
  if (!step || !messages || shiftKey || altKey) return false;
  const isLong = editor.scrollHeight > editor.clientHeight;
  if (!isEditorEmpty(editor) && (isLong || !key.startsWith('Page'))) return false;
  // The conversation follows the answer that is being written until it sees one of these keys.
  messages.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  messages.scrollBy({ top: step(messages.clientHeight, messages.scrollHeight), behavior: 'smooth' });
  return true;
}
