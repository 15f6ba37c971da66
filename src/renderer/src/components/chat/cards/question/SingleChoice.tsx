/*
 * Renders a question with radio buttons, of which one may open a text field for an own answer.
 * Choice and typed text live in a draft under `draftName`; from it the component derives what is
 * shown and what the form submits. Once `answer` is defined, it replaces the draft on screen.
 */
import { RadioGroup } from 'radix-ui';
import { useRef } from 'react';

import type { HilAnswer } from '../../../../../../shared/types/messages';
import { useDraft } from '../../../../hooks/useDraft';
import { useText } from '../../../../lib/language';
import { Input } from '../../../ui/Input';
import { ChoiceText } from './ChoiceText';
import type { QuestionProps } from './HilCard';
import { QUESTION_TEXT } from './question-texts';
import { QuestionForm } from './QuestionForm';
import { ownText } from './read-question';

/** An option with this value stands for a free-text answer. */
const OWN_CUSTOM_VALUE = '__custom__';

/**
 * The cast widens `chosen`, so that a string can later take the place of null.
 */
const NOTHING = { chosen: null as string | null, customText: '' };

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
  const customField = useRef<HTMLInputElement>(null);
  const { value, change } = useDraft(draftName, NOTHING);
  const { customText } = value;
  // Options `a` and `b` give `custom` here; if an option itself has the value `__custom__`,
  // choosing that one opens the text field, even without `allowCustom`.
  const customValue = options.some((option) => option.value === OWN_CUSTOM_VALUE)
    ? OWN_CUSTOM_VALUE
    : 'custom';

  // Some endpoints number their calls anew, so the draft may be that of an earlier question.
  const isOffered = value.chosen === customValue || options.some((option) => option.value === value.chosen);
  // A choice that is neither a present option nor the custom value counts as none, so it cannot be
  // submitted.
  const chosen = isOffered ? value.chosen : null;

  const isUnanswered = answer === undefined;
  // An answer may be a list, of which the radio group takes the first entry; an empty list becomes
  // an empty string.
  const shown = isUnanswered ? chosen : ([answer].flat()[0] ?? '');
  const isCustom = isUnanswered && chosen === customValue;
  // Typed text is trimmed, so `  tea ` is sent as `tea` and blanks alone leave the form
  // incomplete. Null means that nothing is chosen; an offered option with an empty value still
  // counts.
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
        onValueChange={(next) => change({ chosen: next })}
        // Captured, because clicks on the circles do not bubble. Arrow keys click, too, with a `detail` of 0. The field is
        // disabled unless "Other" was chosen.
        onClickCapture={({ detail }) => detail > 0 && setTimeout(() => customField.current?.focus())}
        disabled={isAnswered}
      >
        {options.map((option, index) => (
          <label
            key={index}
            className="choice-row"
            data-selected={isOptionSelected(isUnanswered ? chosen : answer, option.value) || undefined}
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
      {(allowCustom || isCustom || ownText(answer, options)) && (
        <Input
          ref={customField}
          aria-label={text.other}
          placeholder={placeholder || text.typeHere}
          value={isUnanswered ? customText : (shown ?? '')}
          disabled={!isCustom}
          readOnly={isAnswered}
          onChange={(event) => change({ customText: event.target.value })}
        />
      )}
    </QuestionForm>
  );
}

/**
 * Takes a list as well as a single value; null and undefined match no option.
 */
export const isOptionSelected = (answer: HilAnswer | null | undefined, value: string): boolean =>
  Array.isArray(answer) ? answer.includes(value) : answer === value;
