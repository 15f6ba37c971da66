import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';

import type { DraftName } from '../../../../shared/drafts';
import type { Language } from '../../../../shared/types/settings';
import { useDraft } from '../../hooks/useDraft';
import { useLanguage, useText } from '../../lib/language';
import { Button } from './Button';
import { ANSWERS, ConfirmDialog, type ConfirmDialogProps } from './ConfirmDialog';
import { Dialog } from './Dialog';
import { Input } from './Input';

interface TextQuestion {
  title: string;
  description?: string;
  /** What the field holds at first; it is selected, so that typing replaces it. */
  value?: string;
}

/**
 * Asks for one line of text, in place of the browser's own prompt. Answers null when the person cancelled. A half-typed answer
 * is kept under the name of its draft until the same is asked again.
 */
export function askText(draftName: DraftName, question: Said<TextQuestion>): Promise<string | null> {
  return ask((answer) => <TextDialog draftName={draftName} question={question} onAnswer={answer} />);
}

type YesNoQuestion = Pick<ConfirmDialogProps, 'title' | 'description' | 'confirmLabel' | 'variant'>;

/** A question, or what it says in each language, so that it follows a change of the language while it is open. */
type Said<Question> = Question | ((language: Language) => Question);

function useSaid<Question extends object>(question: Said<Question>): Question {
  const language = useLanguage();
  return typeof question === 'function' ? question(language) : question;
}

/** Asks yes or no, in place of the browser's own question. */
export function askConfirm(question: Said<YesNoQuestion>): Promise<boolean> {
  return ask((answer) => <YesNoDialog question={question} onAnswer={answer} />);
}

type Message = Pick<ConfirmDialogProps, 'title' | 'description'>;

/** Shows a message that the person has to close, in place of the browser's own alert. */
export function showMessage(message: Said<Message>): Promise<void> {
  return ask((answer) => <MessageDialog message={message} onClose={() => answer(undefined)} />);
}

/** Renders a dialog in a React root of its own, so that any code can open one and no screen has to hold it. */
function ask<Answer>(draw: (answer: (value: Answer) => void) => ReactNode): Promise<Answer> {
  const root = createRoot(document.createElement('div'));
  return new Promise((resolve) => {
    root.render(
      draw((value) => {
        root.unmount();
        // Later, because a closed dialog restores the focus with a timer: the answer may remove the element that gets it.
        setTimeout(() => resolve(value));
      }),
    );
  });
}

function YesNoDialog(props: { question: Said<YesNoQuestion>; onAnswer: (yes: boolean) => void }) {
  const question = useSaid(props.question);
  const { onAnswer } = props;
  return (
    <ConfirmDialog open {...question} onConfirm={() => onAnswer(true)} onCancel={() => onAnswer(false)} />
  );
}

function MessageDialog({ message, onClose }: { message: Said<Message>; onClose: () => void }) {
  return (
    <ConfirmDialog open {...useSaid(message)} cancelLabel={null} onConfirm={onClose} onCancel={onClose} />
  );
}

const selectOnce = (field: HTMLInputElement | null) => field?.select();

interface TextDialogProps {
  draftName: DraftName;
  question: Said<TextQuestion>;
  onAnswer: (text: string | null) => void;
}

function TextDialog({ draftName, question, onAnswer }: TextDialogProps) {
  const { title, description, value = '' } = useSaid(question);
  const text = useText(ANSWERS);
  const draft = useDraft<string>(draftName, value);
  const answer = (typed: string | null) => {
    draft.drop();
    onAnswer(typed);
  };
  return (
    <Dialog open onClose={() => answer(null)} title={title} description={description} width={400}>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          answer(draft.latest());
        }}
      >
        <Input
          autoFocus
          ref={selectOnce}
          aria-label={title}
          value={draft.value}
          onChange={(event) => draft.change(event.target.value)}
        />
        <div className="mt-4 flex flex-wrap justify-end gap-2">
          <Button variant="outline" size="sm" onClick={() => answer(null)}>
            {text.cancel}
          </Button>
          <Button type="submit" size="sm">
            {text.ok}
          </Button>
        </div>
      </form>
    </Dialog>
  );
}
