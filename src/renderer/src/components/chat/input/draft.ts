import { textOr } from '../../../../../shared/values';
import { keepDraft, readDraft } from '../../../services/drafts';
import type { ChatAttachment } from './attachments/create-attachment';
import { isEditorEmpty } from './editor/extract-editor-content';
import { BEHIND_CHIP } from './editor/invisible-marks';

/** The message that the person has not sent yet: the content of the editor, and the attachments. */
const TEXT = 'message';
const ATTACHMENTS = 'message-attachments';

const readText = (): string => textOr(readDraft(TEXT), '');

export const hasDraft = (): boolean => readText() !== '';

/**
 * Puts the draft into a new editor and keeps every change of it. `hold` leaves the message in the draft until it has been
 * sent, because the window may close before.
 */
export function followEditor(editor: HTMLElement) {
  const beingSent: { content: string }[] = [];
  const contentOf = () => (isEditorEmpty(editor) ? '' : editor.innerHTML.replaceAll(BEHIND_CHIP, ''));
  const keep = () => {
    const texts = [...beingSent.map(({ content }) => content), contentOf()].filter(Boolean);
    keepDraft(TEXT, texts.join('<br>') || undefined);
  };
  editor.innerHTML = readText();
  editor.addEventListener('input', keep);
  return {
    hold(sent: Promise<unknown>): void {
      const message = { content: contentOf() };
      beingSent.push(message);
      void sent.finally(() => {
        beingSent.splice(beingSent.indexOf(message), 1);
        keep();
      });
    },
    stop: () => editor.removeEventListener('input', keep),
  };
}

export const keepAttachments = (attachments: ChatAttachment[]): void =>
  keepDraft(ATTACHMENTS, attachments.length > 0 ? attachments : undefined);

export const readDraftAttachments = (): ChatAttachment[] =>
  (readDraft(ATTACHMENTS) as ChatAttachment[] | undefined) ?? [];
