import { textOr } from '../../../../../shared/values';
import { keepBeforeLeaving, keepDraft, readDraft } from '../../../services/drafts';
import type { ChatAttachment } from './attachments/create-attachment';
import { isEditorEmpty } from './editor/extract-editor-content';
import { BEHIND_CHIP } from './editor/invisible-marks';

/** The message that the person has not sent yet: the content of the editor, and the attachments. */
const TEXT = 'message';
const ATTACHMENTS = 'message-attachments';

/** Throttles the reading of the editor, which would slow down the typing in a very long text. */
const READ_AFTER_MS = 300;

const readText = (): string => textOr(readDraft(TEXT), '');

export const hasDraft = (): boolean => readText() !== '';

/**
 * Puts the draft into a new editor and keeps every change of it; `stop` keeps it for the last time. `hold` leaves the
 * message in the draft until the main process has it, because the window may close while it is being sent.
 */
export function followEditor(editor: HTMLElement) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const beingSent: { content: string }[] = [];
  const contentOf = () => (isEditorEmpty(editor) ? '' : editor.innerHTML.replaceAll(BEHIND_CHIP, ''));
  const keep = () => {
    clearTimeout(timer);
    timer = undefined;
    const texts = [...beingSent.map(({ content }) => content), contentOf()].filter(Boolean);
    keepDraft(TEXT, texts.join('<br>') || undefined);
  };
  const keepSoon = () => {
    timer ??= setTimeout(keep, READ_AFTER_MS);
  };
  editor.innerHTML = readText();
  editor.addEventListener('input', keepSoon);
  const stopWaiting = keepBeforeLeaving(keep);
  return {
    hold(sent: Promise<unknown>): void {
      const message = { content: contentOf() };
      beingSent.push(message);
      void sent.finally(() => {
        beingSent.splice(beingSent.indexOf(message), 1);
        keep();
      });
    },
    stop(): void {
      keep();
      editor.removeEventListener('input', keepSoon);
      stopWaiting();
    },
  };
}

export const keepAttachments = (attachments: ChatAttachment[]): void =>
  keepDraft(ATTACHMENTS, attachments.length > 0 ? attachments : undefined);

export const readDraftAttachments = (): ChatAttachment[] =>
  (readDraft(ATTACHMENTS) as ChatAttachment[] | undefined) ?? [];
