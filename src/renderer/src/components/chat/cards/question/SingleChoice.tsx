import { RadioGroup } from 'radix-ui';
import { useRef, useState } from 'react';

import type { HilAnswer } from '../../../../../../shared/types/messages';
import { useDraft } from '../../../../hooks/useDraft';
import { useText } from '../../../../lib/language';
import { Input } from '../../../ui/Input';
import { ChoiceText } from './ChoiceText';
import type { QuestionProps } from './HilCard';
import { QUESTION_TEXT } from './question-texts';
import { QuestionForm } from './QuestionForm';

/** An option with this value stands for a free-text answer. */
const OWN_CUSTOM_VALUE = '__custom__';

export function SingleChoice({
  options = [],
  allowCustom,
  placeholder,
  title,
  answer,
  ...state
}: QuestionProps) {
  const text = useText(QUESTION_TEXT);
  const { isAnswered, submit, draftName } = state;
  const [chosen, setChosen] = useState<string | null>(null);
  const customField = useRef<HTMLInputElement>(null);
  const { value: customText, change: setCustomText } = useDraft(draftName, '');
  const customValue = options.some(({ value }) => value === OWN_CUSTOM_VALUE) ? OWN_CUSTOM_VALUE : 'custom';

  const answered = answer === undefined ? null : ([answer].flat()[0] ?? '');
  const shown = isAnswered ? answered : chosen;
  const isCustom = !isAnswered && chosen === customValue;
  const given = isCustom ? customText.trim() : chosen;
  return (
    <QuestionForm
      {...state}
      isComplete={given !== null && !(isCustom && given === '')}
      onSubmit={() => given !== null && submit(given)}
    >
      <RadioGroup.Root
        className="grid grid-cols-1 gap-1.5"
        aria-label={title}
        value={shown}
        onValueChange={setChosen}
        onClick={() => setTimeout(() => customField.current?.focus())} // it is disabled unless "Other" was chosen
        disabled={isAnswered}
      >
        {options.map((option, index) => (
          <label
            key={index}
            className="choice-row"
            data-selected={isOptionSelected(isAnswered ? answer : chosen, option.value) || undefined}
          >
            <RadioGroup.Item value={option.value} className="ui-radio" />
            <ChoiceText {...option} />
          </label>
        ))}
        {allowCustom && (
          <label className="choice-row" data-selected={shown === customValue || undefined}>
            <RadioGroup.Item value={customValue} className="ui-radio" />
            {text.other}
          </label>
        )}
      </RadioGroup.Root>
      {(allowCustom || isCustom) && (
        <Input
          ref={customField}
          aria-label={text.other}
          placeholder={placeholder || text.typeHere}
          value={isAnswered ? (answered ?? '') : customText}
          disabled={!isCustom}
          onChange={(event) => setCustomText(event.target.value)}
        />
      )}
    </QuestionForm>
  );
}

export const isOptionSelected = (answer: HilAnswer | null | undefined, value: string): boolean =>
  Array.isArray(answer) ? answer.includes(value) : answer === value;
