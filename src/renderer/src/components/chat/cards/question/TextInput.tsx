/*
 * Renders a free-text question as a text area inside the shared form. What is typed is held in a
 * draft under `draftName`; once an answer exists, the field shows that instead, with a list joined
 * by commas.
 */
import { useDraft } from '../../../../hooks/useDraft';
import { useText } from '../../../../lib/language';
import { Textarea } from '../../../ui/Input';
import type { QuestionProps } from './HilCard';
import { QUESTION_TEXT } from './question-texts';
import { QuestionForm } from './QuestionForm';

export function TextInput({ title, placeholder, answer, ...state }: QuestionProps) {
  const { typeHere } = useText(QUESTION_TEXT);
  const { isAnswered, submit, draftName } = state;
  const { value: text, change: setText } = useDraft(draftName, '');
  // Trimmed for the check and for sending alike, so blanks alone leave the button disabled.
  return (
    <QuestionForm {...state} isComplete={text.trim() !== ''} onSubmit={() => submit(text.trim())}>
      <Textarea
        rows={6}
        className="resize-none"
        aria-label={title}
        placeholder={placeholder || typeHere}
        value={answer === undefined ? text : [answer].flat().join(', ')}
        disabled={answer !== undefined}
        readOnly={isAnswered} // what was typed too late can still be copied
        onChange={(event) => setText(event.target.value)}
      />
    </QuestionForm>
  );
}
