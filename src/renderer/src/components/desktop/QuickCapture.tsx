/*
 * Takes one text and saves it in one of two ways: a web address is captured as a page, anything
 * else is stored as a note. The button and the text area's `onFinish` both run `save`, which
 * refuses empty text and a second save, then waits for `capturePage` or `saveNote`. Both drop the
 * draft only after success, so a failure leaves the text in place. A captured page keeps the
 * dialog open and shows a line of feedback, while a saved note closes it.
 */
import { useRef, useState } from 'react';
import { toast } from 'sonner';

import { describeFailure, isOffline } from '../../../../shared/describe-failure';
import { useDraft } from '../../hooks/useDraft';
import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { Button } from '../ui/Button';
import { Dialog } from '../ui/Dialog';
import { Textarea } from '../ui/Input';
import { isWebAddress, saveQuickNote } from './save-quick-note';

const en = {
  quickCapture: 'Quick Capture',
  writeThoughtPlaceholder: 'Write your thought... (Ctrl+Enter to save)',
  cancel: 'Cancel',
  saveToInbox: 'Save to Inbox',
  urlCaptureHint: 'URL will be captured to Inbox',
  captureSuccess: 'Captured',
  captureFailed: 'Capture failed',
  pageUnreachable: 'this page cannot be reached. Check the address and the network. Your text stays here.',
  noteSavedToInbox: 'Note saved to Inbox',
  failedToSaveNote: 'Failed to save note',
};

const zh: typeof en = {
  quickCapture: '快速捕获',
  writeThoughtPlaceholder: '写下你的想法... (Ctrl+Enter 保存)',
  cancel: '取消',
  saveToInbox: '保存到收件箱',
  urlCaptureHint: 'URL 将被捕获到收件箱',
  captureSuccess: '已捕获',
  captureFailed: '捕获失败',
  pageUnreachable: '无法打开此网页。请检查地址和网络。输入的内容仍保留在这里。',
  noteSavedToInbox: '笔记已保存到收件箱',
  failedToSaveNote: '保存笔记失败',
};

const TEXT = { en, zh };
const SUCCESS_SHOWN_MS = 3000;
const logger = createLogger('QuickCapture');

interface QuickCaptureProps {
  open: boolean;
  onClose: () => void;
  /** Relative to the vault. */
  inboxPath: string;
}

/** Saves a quick note or a web page to the inbox. The draft is kept when the dialog or the window is closed. */
export function QuickCapture({ open, onClose, inboxPath }: QuickCaptureProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const draft = useDraft('quick-capture', '');
  const [isSaving, setIsSaving] = useState(false);
  const [feedback, setFeedback] = useState<{ line: string; isError: boolean }>();
  // Both the check for a web address and the saving use this trimmed text, while the field keeps
  // what was typed. A draft of spaces alone counts as empty and disables the button.
  const thought = draft.value.trim();
  const field = useRef<HTMLTextAreaElement>(null);

  const capturePage = async () => {
    try {
      const { result } = await window.api.captureUrl(thought);
      // This object also identifies the message for the timer below, which compares by identity
      // and not by wording.
      const done = { line: `${text.captureSuccess}: ${result.title}`, isError: false };
      draft.drop();
      field.current?.focus(); // for the next thought: the button that may have the focus is disabled now
      setFeedback(done);
      toast.success(done.line);
      // Clears the line only if it is still the one shown. With a page captured at 0 s and another
      // at 2 s, the first timer finds the second message at 3 s and leaves it; that one goes at 5
      // s.
      setTimeout(() => setFeedback((shown) => (shown === done ? undefined : shown)), SUCCESS_SHOWN_MS);
    } catch (error) {
      const reason = isOffline(error) ? text.pageUnreachable : describeFailure(error, language);
      // A failure gets no timer: the reason stays in the dialog until the next save begins, while
      // the toast gives only the short form.
      setFeedback({
        line: `${text.captureFailed}${language === 'zh' ? '：' : ': '}${reason}`,
        isError: true,
      });
      toast.error(text.captureFailed);
    }
  };
  const saveNote = async () => {
    try {
      await saveQuickNote(thought, inboxPath);
      toast.success(text.noteSavedToInbox);
      draft.drop();
      // Reached only when the note has been stored. After a failure the dialog stays open with the
      // draft, and the reason appears in the toast.
      onClose();
    } catch (error) {
      logger.error('Failed to save note:', error);
      toast.error(text.failedToSaveNote, { description: describeFailure(error, language) });
    }
  };
  const save = async () => {
    // The disabled button does not cover the keyboard way through `onFinish`, so both conditions
    // are checked here again.
    if (!thought || isSaving) return;
    setIsSaving(true);
    // Removes the result of the previous save, so that an old failure does not stand beside a
    // running attempt.
    setFeedback(undefined);
    // Both functions catch a failed save themselves, so the next line is reached in either case
    // and the field becomes editable again.
    await (isWebAddress(thought) ? capturePage() : saveNote());
    setIsSaving(false);
  };

  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={text.quickCapture}
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {text.cancel}
          </Button>
          <Button busy={isSaving} disabled={!thought} onClick={() => void save()}>
            {text.saveToInbox}
          </Button>
        </>
      }
    >
      <Textarea
        ref={field}
        aria-label={text.quickCapture}
        rows={5}
        readOnly={isSaving}
        value={draft.value}
        placeholder={text.writeThoughtPlaceholder}
        onChange={(event) => draft.change(event.target.value)}
        onFinish={() => void save()}
        className="text-base"
      />
      {isWebAddress(thought) && <p className="mt-2 text-xs text-muted-foreground">{text.urlCaptureHint}</p>}
      {feedback && (
        <p
          role="status"
          className={classNames(
            'mt-2 text-sm wrap-anywhere',
            feedback.isError ? 'text-destructive' : 'text-success',
          )}
        >
          {feedback.line}
        </p>
      )}
    </Dialog>
  );
}
