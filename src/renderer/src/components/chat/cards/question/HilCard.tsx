/*
 * Shows a question with its title and description, and below it the form that fits its type. The
 * card owns the sending state and the submit function and gives both to the form, together with
 * the question, the answer and the name of the draft. A form calls submit with a finished answer,
 * which goes to onSubmit with the call id; the card changes to its answered look only when the
 * parent passes a new status. A type that is not known here shows the heading without a form.
 */
import { CircleHelp } from 'lucide-react';
import { memo, useState } from 'react';

import type { DraftName } from '../../../../../../shared/drafts';
import type { HilAnswer } from '../../../../../../shared/types/messages';
import { classNames } from '../../../../lib/class-names';
import { useText } from '../../../../lib/language';
import { Button } from '../../../ui/Button';
import { AskingConversation } from '../confirmation/AskingConversation';
import { MultiChoice } from './MultiChoice';
import { QUESTION_TEXT } from './question-texts';
import type { Question } from './read-question';
import { SingleChoice } from './SingleChoice';
import { TextInput } from './TextInput';

export interface HilCardProps extends Question {
  callId: string;
  /** Names the conversation whose agent asks, where that may be another one. */
  conversationId?: string;
  status: 'pending' | 'answered';
  /**
   * May be undefined on an answered card, which then reads as not answered; an empty string is a
   * given answer.
   */
  answer?: HilAnswer;
  /** Sends the answer. The card stays open until its status changes, so that a failed answer can be sent again. */
  onSubmit?: (callId: string, answer: HilAnswer) => Promise<boolean>;
  noPadding?: boolean;
}

/** Props that all question types share. */
export interface QuestionProps extends Question {
  isAnswered: boolean;
  answer?: HilAnswer;
  /**
   * True from sending until the promise of onSubmit settles; forms use it to keep a second answer
   * from going out.
   */
  isSending: boolean;
  submit: (answer: HilAnswer) => void;
  /** The name of the draft for what is typed. */
  draftName: DraftName;
}

/** Human in the loop (HIL): a question of the agent, and later the person's answer. */
export const HilCard = memo(function HilCard({
  callId,
  conversationId,
  status,
  answer,
  onSubmit,
  noPadding = false,
  ...question
}: HilCardProps) {
  const [isSending, setIsSending] = useState(false);
  const text = useText(QUESTION_TEXT);
  // "as const" keeps the type as a template with the prefix "answer:" instead of widening it to
  // string, which DraftName would not accept.
  const draftName = `answer:${callId}` as const;
  const submit = (given: HilAnswer) => {
    const finish = () => setIsSending(false);
    setIsSending(true);
    // Promise.resolve also covers a missing onSubmit. As finish handles both outcomes, a rejection
    // frees the buttons just as a success does and is not left unhandled.
    Promise.resolve(onSubmit?.(callId, given)).then(finish, finish);
  };
  const isAnswered = status === 'answered';
  const kind = { ...question, isAnswered, answer, isSending, submit, draftName };
  // "|| undefined" removes a data attribute altogether; React would write false as the text
  // "false", and a selector for the bare attribute would still match.
  return (
    <div className={classNames('my-3', !noPadding && 'reading-inset')}>
      <section
        className="question-card"
        data-answered={isAnswered || undefined}
        data-awaits-answer={!isAnswered || undefined}
        aria-label={question.title}
      >
        <header className="flex gap-2.5">
          <CircleHelp className="mt-0.5 size-4.5 text-primary" />
          <div className="min-w-0">
            <p className="text-base font-semibold">{question.title}</p>
            <AskingConversation conversationId={conversationId} callId={callId} />
            {question.description && <p className="text-muted-foreground">{question.description}</p>}
          </div>
        </header>
        {question.type === 'single_choice' && <SingleChoice {...kind} />}
        {question.type === 'multi_choice' && <MultiChoice {...kind} />}
        {question.type === 'confirm' && <Confirmation {...kind} />}
        {question.type === 'text_input' && <TextInput {...kind} />}
        {isAnswered && (
          <p className="text-xs text-faint">{answer === undefined ? text.notAnswered : text.answered}</p>
        )}
      </section>
    </div>
  );
});

function Confirmation({ isAnswered, answer, isSending, submit }: QuestionProps) {
  const text = useText(QUESTION_TEXT);
  if (isAnswered) {
    // Brings a string and a list to one form: "cancel" stays "cancel", and ["a", "b"] becomes "a,
    // b".
    const given = [answer ?? []].flat().join(', ') || 'confirm';
    // Only these two values have a translation, so "cancel" is shown as "Cancel"; other text
    // appears as it was given.
    const shown = given === 'confirm' || given === 'cancel' ? text[given] : given;
    return answer === undefined ? null : <p>{text.answeredWith(shown)}</p>;
  }
  // Both buttons close while an answer is under way, so "cancel" can't be followed by "confirm"
  // before the first has settled.
  return (
    <div className="flex gap-2">
      <Button disabled={isSending} onClick={() => submit('confirm')}>
        {text.confirm}
      </Button>
      <Button variant="outline" disabled={isSending} onClick={() => submit('cancel')}>
        {text.cancel}
      </Button>
    </div>
  );
}
