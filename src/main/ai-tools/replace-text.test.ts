import { expect, test } from 'vitest';

import { seededRandom } from '../../../tests/support/seeded-random';
import { replaceText } from './replace-text';

/** The tasks of a journal that is written on two devices. */
const TASKS = [
  "- Don't forget: *",
  '- "*" at 8 - 9, says Bob',
  '- [ ] Guests: *',
  '- Call * tomorrow at ten',
  '- Shopping\n    - *, then tea.',
  "| Bob's | * |",
  '| Rent | * | 120 |',
  '2026-12-23,*,120',
  '1. 买*,下午三点',
];
const EDITS = 300;
const WORDS = ['milk', 'Anna', 'café', '12', '120', '1'];
/** A cell may be empty. */
const wordsFor = (task: string) => (task.includes('120') ? ['', ...WORDS] : WORDS);
/** How one of them writes what the other, and the model, write plainly. */
const MARKS = [
  ["'", '’'],
  [' "', ' “'],
  ['"', '”'],
  ['    - ', '\t- '],
  [' - ', ' – '],
  [',下', '，下'],
  ['é', 'e\u0301'],
  [' |', '   |'],
] as const;
const typographic = (text: string) =>
  MARKS.reduce((result, [plain, mark]) => result.replaceAll(plain, mark), text);
const plainly = (text: string) =>
  MARKS.toReversed().reduce((result, [plain, mark]) => result.replaceAll(mark, plain), text);

/** The padding of a cell says nothing. */
const asRead = (text: string) => text.normalize().replace(/ *\| */g, '|');

/** One word of the journal is to be changed, and the model sends the edit plainly, in one of its usual ways. */
function playEdit(seed: number) {
  const random = seededRandom(seed);
  const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  const lineEnd = oneOf(['\n', '\r\n']);
  const tasks = Array.from({ length: 15 }, () => {
    const task = oneOf(TASKS);
    return { task, word: oneOf(wordsFor(task)), write: oneOf([typographic, String]) };
  });
  const meant = oneOf(tasks);
  const word = oneOf(wordsFor(meant.task).filter((one) => one !== meant.word));
  const write = (changed: string, until = tasks.length) =>
    tasks
      .slice(0, until)
      .map((one, index) => {
        const title = index % 3 === 0 ? `## Day ${index / 3 + 1}\n` : '';
        return title + one.write(one.task.replace('*', one === meant ? changed : one.word));
      })
      .join('\n')
      .replaceAll('\n', lineEnd);

  const [start = '', end = ''] = meant.task.split('*');
  const [before, after] = [start + meant.word, start + word];
  const pieces = end.split(/\b/);
  const part = pieces
    .slice(0, Math.floor(random() * pieces.length))
    .join('')
    .trimEnd();
  const edit = oneOf([
    [before + end, after + end],
    [before, after],
    [before + part, after + part],
    [before, end === ' tomorrow at ten' ? after + end : after],
    [`\n${before}${end}`, `\n${after}${end}`],
    [`\n${before}${end}`, `\n${after}${end}`].map((text) => text.replaceAll('\n', '\\n')),
  ]) as [string, string];
  const asSeen = (text: string) => plainly(text.replaceAll('\r\n', '\n'));
  /** The same edit with the lines that an answer shows. */
  const withPlace = (places: string[]): [string, string] => {
    const all = asSeen(write(meant.word));
    const at = asSeen(write(meant.word, tasks.indexOf(meant) + 1)).length - end.length;
    for (const place of places.map(plainly)) {
      const from = all.indexOf(place);
      if (all.lastIndexOf(place) !== from) throw new Error(`${place} is not unique`);
      if (from > at - before.length || from + place.length < at) continue;
      return [place, place.slice(0, at - from - meant.word.length) + word + place.slice(at - from)];
    }
    throw new Error('The place that was meant is missing');
  };
  return { text: write(meant.word), expected: write(word), edit, withPlace };
}

test('an edit changes what it means, or nothing, and then all places are shown so that the next one does', () => {
  let refused = 0;
  for (let seed = 1; seed <= EDITS; seed++) {
    const { text, expected, edit, withPlace } = playEdit(seed * 7919);
    const replace = ([old_string, new_string]: [string, string]) =>
      replaceText(text, { old_string, new_string });
    let edited = replace(edit);
    if ('error' in edited) {
      refused++;
      edited = replace(withPlace(edited.places ?? []));
    }
    const result = 'error' in edited ? edited : asRead(edited.text);
    expect({ edit, text, result }).toEqual({ edit, text, result: asRead(expected) });
  }
  expect(refused).toBeLessThan(EDITS / 3); // in notes as alike as these
});

test.each([
  // Somebody has written "120" and "tomorrow at ten" meanwhile.
  ['Guests: 120', 'Guests: 12', 'Guests: 15', undefined],
  ['Guests: 120, tables: 12', '12', '15', 'Guests: 120, tables: 15'],
  ['Rent: 1,200 €', '200', '300', undefined],
  ['Rent: 1.200 €', 'Rent: 1', 'Rent: 2', undefined],
  ['Rent: 1,200 €', '1,200', '1,300', 'Rent: 1,300 €'],
  ['- Call Anna tomorrow at ten', 'Call Anna', 'Call Anna tomorrow at ten', '- Call Anna tomorrow at ten'],
  ['- [ ] Call Ann.', 'Call Ann', '- [ ] Call Anna.', '- [ ] Call Anna.'],
  ['- 给安娜打电话明天下午三点', '给安娜打电话', '给安娜打电话明天下午三点', '- 给安娜打电话明天下午三点'],
  // What may be meant to stand there twice.
  ['| Rent |  | 900 |', '| Rent |  |', '| Rent | 900 |', '| Rent | 900 | 900 |'],
  ['| Rent | 900', '900', '900 |', '| Rent | 900 |'],
  ['| Rent | 900 |', '900', '900 |', '| Rent | 900 | |'],
  ['2026-12-23,,35', '2026-12-23,', '2026-12-23,35', '2026-12-23,35,35'],
  ['Plan;;by train at ten', 'Plan;', 'Plan;by train at ten', 'Plan;by train at ten;by train at ten'],
  ['Squats 12 10 8', 'Squats', 'Squats 12 10 8', 'Squats 12 10 8 12 10 8'],
  ['She said knock knock', 'said', 'said knock knock', 'She said knock knock knock knock'],
  ['Well done!', 'done', 'done!', 'Well done!!'],
  ['Bob: x x -', '-', 'x', 'Bob: x x x'],
  ['f(g(x)', 'x)', 'x))', 'f(g(x))'],
  ['Cafe\u0301', 'Cafe', 'Tee', undefined],
  ['a\nb', 'a\\nb', 'a\\nc', 'a\nc'],
  ['a\nb', 'a\\nb', 'a $\\nu$', undefined],
  ['a\\nb', 'a\\nb', 'a\\nc', 'a\\nc'],
])('in %j, %j to %j gives %j', (text, old_string, new_string, expected) => {
  const edited = replaceText(text, { old_string, new_string });
  expect('error' in edited ? undefined : edited.text).toBe(expected);
});

test.each([
  ['Tea 200, milk 200', /or set replace_all/],
  ['Rent 1,200, food 200', /replace_all would also change/],
  ['Rent 1200, food 200, tea 200', /replace_all would also change/],
])('200 to 300 in %j is refused with the advice that helps', (text, hint) => {
  expect(replaceText(text, { old_string: '200', new_string: '300' })).toMatchObject({
    hint: expect.stringMatching(hint),
  });
});

test('places that differ in marks are named when all others are replaced', () => {
  const all = (text: string, old_string: string, new_string: string) =>
    replaceText(text, { old_string, new_string, replace_all: true });
  expect(all("Bob's tea\nBob’s cup\nBob's 12, 120", "Bob's", "Ada's")).toEqual({
    text: "Ada's tea\nBob’s cup\nAda's 12, 120",
    replacements: 2,
    hint: expect.stringContaining('not changed'),
    places: ['Bob’s cup'],
  });
  expect(all('12, 120', '12', '15')).toEqual({ text: '15, 150', replacements: 2 });
});

test.each([
  ['20261223', '2026', 'longer number'],
  ['12,2026, 1,026', '026', 'longer number'],
  ['Tea', '2026', 'exact text'],
])('in %j, the answer about %j speaks of the %s', (text, old_string, reason) => {
  expect(replaceText(text, { old_string, new_string: '2027' })).toMatchObject({
    hint: expect.stringContaining(reason),
  });
});
