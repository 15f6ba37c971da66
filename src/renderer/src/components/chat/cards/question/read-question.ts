import type { HilAnswer, HilOption } from '../../../../../../shared/types/messages';
import { isRecord, listOr } from '../../../../../../shared/values';
import { parseJson, parseRecord, shownText } from '../../../../lib/read-result';

export interface Question {
  /** "single_choice", "multi_choice", "confirm" or "text_input"; of any other kind only the head is shown. */
  type: string;
  title: string;
  description?: string;
  options?: HilOption[];
  /** The choice also accepts a free-text answer. */
  allowCustom?: boolean;
  placeholder?: string;
}

/** The question in the arguments of "ask_user"; undefined while they are being written, or when they are broken. */
export function parseAskUserArgs(args: string): Question | undefined {
  const fields = parseRecord(args);
  return fields && readQuestion(fields);
}

/** Takes the parameters as the model wrote them. */
export const readQuestion = (fields: Record<string, unknown>): Question => ({
  type: shownText(fields.type),
  title: shownText(fields.title),
  description: shownText(fields.description),
  options: readOptions(fields.options),
  allowCustom: fields.allow_custom === true,
  placeholder: shownText(fields.placeholder),
});

/** Some models write the list as JSON text. */
const readOptions = (options: unknown): HilOption[] =>
  listOr(typeof options === 'string' ? parseJson(options) : options).map(readOption);

/** Models write a plain text, or leave out one of the two, when both would be the same. */
function readOption(option: unknown): HilOption {
  const { label, value, description } = isRecord(option) ? option : { label: option };
  return {
    label: shownText(label ?? value),
    value: shownText(value ?? label),
    description: shownText(description),
  };
}

/** The part of an answer that is none of the choices. */
export const ownText = (answer: HilAnswer | undefined, options: HilOption[]): string =>
  [answer ?? []]
    .flat()
    .filter((text) => !options.some(({ value }) => value === text))
    .join(', ');

/** The person's answer in the result of "ask_user"; undefined when there was none. */
export function parseAskUserAnswer(result: string | undefined): HilAnswer | undefined {
  const value = parseJson(result);
  const answer = isRecord(value) ? value.answer : value;
  if (Array.isArray(answer)) return answer.map(shownText);
  return typeof answer === 'string' ? answer : undefined;
}
