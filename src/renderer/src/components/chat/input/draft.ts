import { tryTo } from '../../../../../shared/values';
import type { ChatAttachment } from './attachments/create-attachment';
import { isEditorEmpty } from './editor/extract-editor-content';

/**
 * The draft: the message that the person has not sent yet. It is kept in local storage, because the page may go at any
 * moment: the person closes the window, reloads it or opens another view.
 */
const TEXT_KEY = 'marigrove:draft';
const ATTACHMENTS_KEY = 'marigrove:draft-attachments';

/** Throttles the writing, which would slow down the typing in a very long text. */
const SAVE_AFTER_MS = 300;

const read = (key: string): string => tryTo(() => localStorage.getItem(key)) ?? '';

/** Puts the draft into a new editor and saves every change of it. The returned function saves it for the last time. */
export function keepDraft(editor: HTMLElement): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const save = () => {
    clearTimeout(timer);
    timer = undefined;
    tryTo(() => localStorage.setItem(TEXT_KEY, isEditorEmpty(editor) ? '' : editor.innerHTML));
  };
  const saveSoon = () => {
    timer ??= setTimeout(save, SAVE_AFTER_MS);
  };
  editor.innerHTML = read(TEXT_KEY);
  editor.addEventListener('input', saveSoon);
  window.addEventListener('pagehide', save);
  return () => {
    save();
    editor.removeEventListener('input', saveSoon);
    window.removeEventListener('pagehide', save);
  };
}

export const hasDraft = (): boolean => read(TEXT_KEY) !== '';

export const saveDraftAttachments = (attachments: ChatAttachment[]): void =>
  tryTo(() => localStorage.setItem(ATTACHMENTS_KEY, JSON.stringify(attachments)));

export const readDraftAttachments = (): ChatAttachment[] =>
  tryTo(() => JSON.parse(read(ATTACHMENTS_KEY) || '[]') as ChatAttachment[]) ?? [];
