/*
 * Lets a person tick several options and, if allowed, add a text of their own. Ticks and text live
 * in the draft and not in the component, so they outlast an unmounted card. As soon as an answer
 * is passed in, it is shown in place of the draft.
 */
import { useDraft } from '../../../../hooks/useDraft';
import { useText } from '../../../../lib/language';
import { Checkbox } from '../../../ui/Checkbox';
import { Input } from '../../../ui/Input';
import { ChoiceText } from './ChoiceText';
import type { QuestionProps } from './HilCard';
import { QUESTION_TEXT } from './question-texts';
import { QuestionForm } from './QuestionForm';
import { ownText } from './read-question';

/** Ticked in this order, which is that of the answer. */
const NOTHING = { ticked: [] as string[], customText: '' };

export function MultiChoice({ options = [], allowCustom, placeholder, answer, ...state }: QuestionProps) {
  const text = useText(QUESTION_TEXT);
  const { isAnswered, submit, draftName } = state;
  // A change names only the field that differs; the other one keeps its value.
  const { value, change } = useDraft(draftName, NOTHING);
  const { customText } = value;
  // Some endpoints number their calls anew, so the draft may be that of an earlier question.
  const ticked = value.ticked.filter((one) => options.some((option) => option.value === one));
  // Without an answer the draft stays in sight, also on a card that closed too early. A single
  // value such as "w" becomes ["w"].
  const shown = answer === undefined ? ticked : [answer || []].flat();
  // For the answer ["b", "roof"], where "b" is an option, this is "roof".
  const ownAnswer = ownText(answer, options);
  const own = customText.trim();
  // Ticks [w, b] and the text " roof " give ["w", "b", "roof"]; a blank text adds nothing.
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
              // Taking the value out before adding it keeps it from occurring twice and puts a new
              // tick last.
              const others = ticked.filter((other) => other !== option.value);
              change({ ticked: isTicked ? [...others, option.value] : others });
            }}
          >
            <ChoiceText {...option} />
          </Checkbox>
        ))}
      </div>
      {(allowCustom || ownAnswer) && (
        <Input
          aria-label={text.other}
          placeholder={placeholder || text.otherOptional}
          value={answer === undefined ? customText : ownAnswer}
          disabled={answer !== undefined}
          readOnly={isAnswered}
          onChange={(event) => change({ customText: event.target.value })}
        />
      )}
    </QuestionForm>
  );
}
