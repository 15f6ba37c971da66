/*
 * Tests the question card through what a person sees and presses, and the two parsers that read a
 * question and its answer from JSON. The first tests fill in a pending card and check what
 * onSubmit receives; the later ones render an answered card and read back its controls. Nearly all
 * cards share the call id "call", and with it the name of the draft, which one test uses to carry
 * a choice from one card to the next.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import type { HilAnswer } from '../../../../../../shared/types/messages';
import { HilCard, type HilCardProps } from './HilCard';
import { parseAskUserAnswer, parseAskUserArgs } from './read-question';

/**
 * Labels and values differ, so the tests can tell that the value is sent and not the label.
 */
const OPTIONS = [
  { label: 'Balcony', value: 'b' },
  { label: 'Window', value: 'w', description: 'Warmer' },
];
const onSubmit = vi.fn<NonNullable<HilCardProps['onSubmit']>>(async () => true);
/**
 * The fields are spread last and so replace any default, including onSubmit. The empty type draws
 * no form, so each test names the type it needs.
 */
const ask = (fields: Partial<HilCardProps>) =>
  render(
    <HilCard
      callId="call"
      type=""
      title="Where?"
      options={OPTIONS}
      status="pending"
      {...{ onSubmit, ...fields }}
    />,
  );
const click = (label: string) => fireEvent.click(screen.getByText(label));
const type = (text: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
/**
 * The async act also waits for the settled onSubmit promise, after which the card sets its sending
 * state back.
 */
const submit = () => act(async () => screen.getByText('Submit').click());
const isOpen = () => !screen.getByText('Submit').hasAttribute('disabled');

test.each<[string, Partial<HilCardProps>, () => void, HilAnswer]>([
  ['an option', { type: 'single_choice' }, () => click('Window'), 'w'],
  [
    'an answer of their own',
    { type: 'single_choice', allowCustom: true },
    () => {
      // The option chosen first must not count any more once "Other" is chosen: Submit stays
      // closed until there is a text, which is sent trimmed.
      click('Balcony');
      click('Other');
      expect(isOpen()).toBe(false);
      type('  on the roof ');
    },
    'on the roof',
  ],
  [
    'an option that stands for one',
    { type: 'single_choice', options: [...OPTIONS, { label: 'Elsewhere', value: '__custom__' }] },
    () => {
      // An option with the value "__custom__" asks for a text; the value itself is never the
      // answer here.
      click('Elsewhere');
      expect(isOpen()).toBe(false);
      type('the roof');
    },
    'the roof',
  ],
  [
    'an option without a value',
    { type: 'single_choice', options: [{ label: 'Nowhere', value: '' }] },
    () => {
      // An empty string is a real answer, so "nothing chosen yet" has to be told apart from it.
      expect(isOpen()).toBe(false);
      click('Nowhere');
    },
    '',
  ],
  [
    'several options in the order of the ticks',
    { type: 'multi_choice', allowCustom: true },
    () => {
      // The ticks go [b], [b, w], [w], [w, b]: ticking again puts Balcony at the end, and the
      // trimmed text follows as the last entry.
      click('Balcony');
      click('Window');
      click('Balcony');
      click('Balcony');
      type(' roof ');
    },
    ['w', 'b', 'roof'],
  ],
  ['a text', { type: 'text_input' }, () => type(' Tomatoes\n'), 'Tomatoes'],
])('a person can give %s', async (_, fields, choose, answer) => {
  ask(fields);
  expect(isOpen()).toBe(false);
  choose();
  await submit();
  expect(onSubmit).toHaveBeenLastCalledWith('call', answer);
});

test('an answer that reached nobody leaves the card open, and one is sent at a time', async () => {
  let finish = () => {};
  // The promise stays open until finish is called and then gives false, which stands for an answer
  // that did not arrive.
  const send = vi.fn(() => new Promise<boolean>((resolve) => (finish = () => resolve(false))));
  ask({ type: 'confirm', onSubmit: send });
  await act(async () => screen.getByText('Cancel').click());
  await act(async () => screen.getByText('OK').click());
  // The click on OK came while the first answer was under way, so it was not sent.
  expect(send.mock.calls).toEqual([['call', 'cancel']]);
  await act(async () => finish());
  await act(async () => screen.getByText('OK').click());
  expect(send).toHaveBeenLastCalledWith('call', 'confirm');
});

test('what was chosen too late stays in sight, and is no answer to another question of the same id', async () => {
  const late = { type: 'multi_choice', allowCustom: true };
  const { unmount } = ask(late);
  click('Window');
  type('roof');
  unmount();
  // The new card was given no answer, so it shows the draft that the unmounted card left behind.
  expect(shown(late)).toEqual(['false', 'true', 'roof', 'Not answered']);
  // The draft still holds "w", which is no option here and so doesn't count. Once the text is
  // cleared as well, nothing is left to submit.
  ask({ ...late, options: [{ label: 'Monday', value: 'm' }] });
  type('');
  expect(isOpen()).toBe(false);
});

/** What is chosen, ticked or written in the card, and the lines below. */
function shown(fields: Partial<HilCardProps>) {
  const { container, unmount } = ask({ status: 'answered', ...fields });
  // The controls come in document order. Hidden inputs are left out, so that no choice is counted
  // twice.
  const controls = container.querySelectorAll<HTMLInputElement>(
    '[role=radio], input:not([aria-hidden]), textarea',
  );
  const state = [...controls].map((control) => {
    if (control.type === 'checkbox') return `${control.checked}`;
    return control.getAttribute('aria-checked') ?? control.value;
  });
  // Takes only paragraphs directly in the section, which leaves out the title and description in
  // the header.
  const lines = [...container.querySelectorAll('section > p')].map((line) => line.textContent);
  // An answered card must not offer any button that can still be pressed.
  expect(container.querySelectorAll('button:not([disabled])')).toHaveLength(0);
  unmount();
  return [...state, ...lines];
}

// An answer that matches no option appears as text, even where the question did not allow one. A
// single choice shows just the first of several values, and a single value counts as a list of one
// for a multiple choice.
test.each<[Partial<HilCardProps>, string[]]>([
  [{ type: 'single_choice', answer: 'w' }, ['false', 'true', 'Answered']],
  [{ type: 'single_choice', answer: ['w', 'b'] }, ['false', 'true', 'Answered']],
  [
    { type: 'single_choice', allowCustom: true, answer: 'roof' },
    ['false', 'false', 'false', 'roof', 'Answered'],
  ],
  [{ type: 'single_choice', answer: 'roof' }, ['false', 'false', 'roof', 'Answered']],
  [{ type: 'multi_choice', answer: ['b', 'roof'] }, ['true', 'false', 'roof', 'Answered']],
  [{ type: 'multi_choice', answer: 'w' }, ['false', 'true', 'Answered']],
  [{ type: 'text_input', answer: ['a', 'b'] }, ['a, b', 'Answered']],
  [{ type: 'confirm', answer: 'cancel' }, ['Answered: Cancel', 'Answered']],
  [{ type: 'confirm' }, ['Not answered']],
  [{ type: 'single_choice' }, ['false', 'false', 'Not answered']],
])('an answered card %j shows %j', (fields, expected) => expect(shown(fields)).toEqual(expected));

// A timeout, null and text that is not JSON all mean that there is no answer.
test.each([
  ['"w"', 'w'],
  ['["w","b"]', ['w', 'b']],
  ['{"answer":"w"}', 'w'],
  ['{"timeout":true,"message":"用户未响应"}', undefined],
  ['null', undefined],
  ['w', undefined],
  [undefined, undefined],
])('the answer in %s is %j', (result, answer) => expect(parseAskUserAnswer(result)).toEqual(answer));

test('a question that is still being written is none yet, and half an option is made whole', () => {
  expect(parseAskUserArgs('{"type":"confirm","ti')).toBeUndefined();
  // A bare string serves as both label and value; where an option has only one of the two, it
  // fills in the other.
  expect(parseAskUserArgs('{"title":"Where?","options":["b",{"label":"Roof"},{"value":"w"}]}')).toMatchObject(
    {
      title: 'Where?',
      options: [
        { label: 'b', value: 'b' },
        { label: 'Roof', value: 'Roof' },
        { label: 'w', value: 'w' },
      ],
    },
  );
  // The options may also arrive as a string that itself contains JSON.
  expect(parseAskUserArgs('{"options":"[\\"b\\"]"}')?.options).toMatchObject([{ label: 'b' }]);
});
