/*
 * Gives the fields of a question a shared form and submit button. The caller decides whether the
 * answer is complete and gathers it in `onSubmit`, which gets no arguments.
 */
import type { ReactNode } from 'react';

import { useText } from '../../../../lib/language';
import { Button } from '../../../ui/Button';
import type { QuestionProps } from './HilCard';
import { QUESTION_TEXT } from './question-texts';

interface QuestionFormProps extends Pick<QuestionProps, 'isAnswered' | 'isSending'> {
  isComplete: boolean;
  onSubmit: () => void;
  children: ReactNode;
}

/** A `<form>`, so that Enter in a field submits the answer. Without a submit button once answered. */
export const QuestionForm = ({
  isAnswered,
  isSending,
  isComplete,
  onSubmit,
  children,
}: QuestionFormProps) => {
  const { submit } = useText(QUESTION_TEXT);
  return (
    <form
      className="grid grid-cols-1 gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and navigate away from the running
        // app.
        event.preventDefault();
        onSubmit();
      }}
    >
      {children}
      {!isAnswered && (
        <Button type="submit" className="justify-self-start" busy={isSending} disabled={!isComplete}>
          {submit}
        </Button>
      )}
    </form>
  );
};
