import { useDraft } from '../../../../hooks/useDraft';
import { Textarea } from '../../../ui/Input';
import type { QuestionProps } from './HilCard';
import { QuestionForm } from './QuestionForm';

export function TextInput({ title, placeholder, answer, ...state }: QuestionProps) {
  const { isAnswered, submit, draftName } = state;
  const { value: text, change: setText } = useDraft(draftName, '');
  return (
    <QuestionForm {...state} isComplete={text.trim() !== ''} onSubmit={() => submit(text.trim())}>
      <Textarea
        rows={6}
        className="resize-none"
        aria-label={title}
        placeholder={placeholder || '请输入...'}
        value={isAnswered ? [answer ?? []].flat().join(', ') : text}
        disabled={isAnswered}
        onChange={(event) => setText(event.target.value)}
      />
    </QuestionForm>
  );
}
