import { useState } from 'react';

import { useDraft } from '../../../../hooks/useDraft';
import { useText } from '../../../../lib/language';
import { Checkbox } from '../../../ui/Checkbox';
import { Input } from '../../../ui/Input';
import { ChoiceText } from './ChoiceText';
import type { QuestionProps } from './HilCard';
import { QUESTION_TEXT } from './question-texts';
import { QuestionForm } from './QuestionForm';

export function MultiChoice({ options = [], allowCustom, placeholder, answer, ...state }: QuestionProps) {
  const text = useText(QUESTION_TEXT);
  const { isAnswered, submit, draftName } = state;
  /** In the order in which they were ticked, which is that of the answer. */
  const [ticked, setTicked] = useState<string[]>([]);
  const { value: customText, change: setCustomText } = useDraft(draftName, '');
  const shown = isAnswered ? [answer || []].flat() : ticked;
  const own = customText.trim();
  const given = own ? [...ticked, own] : ticked;
  return (
    <QuestionForm {...state} isComplete={given.length > 0} onSubmit={() => submit(given)}>
      <div className="grid grid-cols-1 gap-1.5">
        {options.map((option, index) => (
          <Checkbox
            key={index}
            className="choice-row"
            checked={shown.includes(option.value)}
            disabled={isAnswered}
            onCheckedChange={(isTicked) => {
              const others = ticked.filter((value) => value !== option.value);
              setTicked(isTicked ? [...ticked, option.value] : others);
            }}
          >
            <ChoiceText {...option} />
          </Checkbox>
        ))}
      </div>
      {allowCustom && (
        <Input
          aria-label={text.other}
          placeholder={placeholder || text.otherOptional}
          value={isAnswered ? '' : customText}
          disabled={isAnswered}
          onChange={(event) => setCustomText(event.target.value)}
        />
      )}
    </QuestionForm>
  );
}
