/*
 * Runs replaceText on handmade tables of edits and on seeded random ones. For the random ones,
 * playEdit writes a journal in mixed typography, picks one word to change and hands back the text,
 * the wanted result, an edit in plain signs and a way to resend it. The test applies that edit
 * and, after a refusal, resends it with the places from the answer. Later tables cover single
 * edits, refusals and replace_all, and the last test limits the processor time.
 */
import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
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
/**
 * The numbers stand within each other, so a search for "12" that stopped inside "120" would change
 * the wrong task.
 */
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
/**
 * The order of MARKS matters: a quote after a blank has to become “ before the remaining ones
 * become ”, and an indented "- " has to get its tab before " - " gets a dash.
 */
const typographic = (text: string) =>
  MARKS.reduce((result, [plain, mark]) => result.replaceAll(plain, mark), text);
const plainly = (text: string) =>
  MARKS.toReversed().reduce((result, [plain, mark]) => result.replaceAll(mark, plain), text);

/** The padding of a cell says nothing. */
const asRead = (text: string) => text.normalize().replace(/ *\| */g, '|');

/** One word of the journal is to be changed, and the model sends the edit plainly, in one of its usual ways. */
function playEdit(seed: number) {
  const random = seededRandom(seed);
  // The index stays below the length as long as random() stays below 1. No list here is empty,
  // which the exclamation mark relies on.
  const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  const lineEnd = oneOf(['\n', '\r\n']);
  // Fifteen tasks from nine lines have to repeat some, so many edits fit more than one place and
  // are rightly refused.
  const tasks = Array.from({ length: 15 }, () => {
    const task = oneOf(TASKS);
    return { task, word: oneOf(wordsFor(task)), write: oneOf([typographic, String]) };
  });
  // This is compared by identity further down, so a second task with the same line and word keeps
  // its word.
  const meant = oneOf(tasks);
  const word = oneOf(wordsFor(meant.task).filter((one) => one !== meant.word));
  // Writes the journal with the given word in the meant task. With until it stops after that many
  // tasks, which gives the offset where the meant one ends.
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
  // Takes a random beginning of what follows the word, never all its pieces: three pieces of "
  // tomorrow at ten" give " tomorrow" once the blank at the end is trimmed.
  const part = pieces
    .slice(0, Math.floor(random() * pieces.length))
    .join('')
    .trimEnd();
  // The fourth way repeats the rest of the line in the new text alone for one of the tasks.
  // Applied as it stands, it would leave " tomorrow at ten" there twice, so it has to be refused.
  const edit = oneOf([
    [before + end, after + end],
    [before, after],
    [before + part, after + part],
    [before, end === ' tomorrow at ten' ? after + end : after],
    [`\n${before}${end}`, `\n${after}${end}`],
  ]) as [string, string];
  const asSeen = (text: string) => plainly(text.replaceAll('\r\n', '\n'));
  /** The same edit with the lines that an answer shows. */
  const withPlace = (places: string[]): [string, string] => {
    const all = asSeen(write(meant.word));
    // The offset just behind the old word. In a journal cut off after "- Call Anna tomorrow at
    // ten", taking away the 16 characters of the end leads to the place after "Anna".
    const at = asSeen(write(meant.word, tasks.indexOf(meant) + 1)).length - end.length;
    for (const place of places.map(plainly)) {
      const from = all.indexOf(place);
      if (all.lastIndexOf(place) !== from) throw new Error(`${place} is not unique`);
      // A place helps only if it reaches from the start of the task at least to the end of the
      // word; others belong to another task.
      if (from > at - before.length || from + place.length < at) continue;
      // With "- Call Anna tomorrow at ten", at - from is 11 and the word has 4 letters, so the
      // first 7 characters stay, the new word follows, and the rest goes on from 11.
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
    // A refusal is fine, a wrong change is not: there is one more try, with the lines from the
    // answer, and a second error fails the comparison below.
    if ('error' in edited) {
      refused++;
      edited = replace(withPlace(edited.places ?? [edited.nearest ?? '']));
    }
    const result = 'error' in edited ? edited : asRead(edited.text);
    // The edit and the text stand on both sides so that a failure prints the case it belongs to.
    expect({ edit, text, result }).toEqual({ edit, text, result: asRead(expected) });
  }
  expect(refused).toBeLessThan(EDITS / 3); // in notes as alike as these
});

const TABLE = '| a    | b   |\n|------|-----|\n| tea  | 3   |\n';

test.each([
  ['Bob’s cat isn’t “big”', `Bob's cat isn't "big"`, `Bob's cow isn't "big"`, 'Bob’s cow isn’t “big”'],
  ['“Hi” you', '"Hi" you', "'Hi' there", "'Hi' there"],
  ['你好，世界（一）', '你好,世界(一)', '你好,朋友(一)', '你好，朋友（一）'],
  ['Cafe\u0301 is open', 'Café is open', 'Café is closed', 'Cafe\u0301 is closed'],
  ['Schön, schon da', 'schon', 'bereits', 'Schön, bereits da'],
  ['I ❤️ tea', 'I ❤ tea', 'I ❤ milk', 'I ❤️ milk'],
  ['1\ufe0f. tea', '\ufe0f', '', '1. tea'],
  ['one  \ntwo', 'one\ntwo', 'one\n2', 'one  \n2'],
  ['Hot tea  \nnow', ' tea\nnow', ', milk\nnow', 'Hot, milk\nnow'],
  ['a: \nb: \n', 'a: ', 'a: 1', 'a: 1\nb: \n'],
  ['a\r\nit’s\r\n', "a\nit's", "a\nb\nit's", 'a\r\nb\r\nit’s\r\n'],
  ['a\r\nit’s\r\nb', "\nit's", '', 'a\r\nb'],
  ['- 🎉 It’s 🎉', "🎉 It's 🎉", "🎉 It's 🎂", '- 🎉 It’s 🎂'],
  [TABLE, '| a | b |\n|---|---|\n| tea | 3 |', '| a | b |\n|---|---|\n| tea | 5 |', TABLE.replace('3', '5')],
  // An added line is indented like those around it.
  ['- a\n\t- b\n\t- c\n', '- a\n    - b', '- a\n    - b\n    - x', '- a\n\t- b\n\t- x\n\t- c\n'],
  ['- a\n    - b\n', '  - b\n', '  - b\n  - x\n', '- a\n    - b\n    - x\n'],
  ['Guests: 120, tables: 12', '12', '15', 'Guests: 120, tables: 15'],
  ['Rent: 1,200 €', '1,200', '1,300', 'Rent: 1,300 €'],
  ['a $& b', 'a', '$&', '$& $& b'],
  ['दान का दिन', 'दिन', 'घर', 'दान का घर'],
])('in %j, %j to %j gives %j', (text, old_string, new_string, expected) => {
  // What the old and the new text share keeps the signs of the file: from cat to cow, the curly
  // quotes around it stay, although the edit has straight ones.
  expect(replaceText(text, { old_string, new_string })).toEqual({ text: expected, replacements: 1 });
});

test.each([
  ['a word that differs in a tone mark', '- ไม้ 3', 'ไม่', 'ใช่'],
  ['a part of a number', 'Guests: 120', 'Guests: 12', 'Guests: 15'],
  ['a letter with another accent', 'Wie schön', 'schon', 'bereits'],
  ['another case', 'It’s Green', "It's green", 'x'],
  ['an empty line more', '# T\n\nIt’s', "# T\nIt's", 'x'],
  ['two places that read alike', "Monday: it’s\nTuesday: it's", "it's", 'x'],
  ['a dash beside a hyphen', '1 - 2 — 3', '—', '–'],
  ['two places at different levels', '\t- it’s\n\t\t- it’s', "    - it's", 'x'],
  ['the rest of the line once more', '- Call Anna at ten', 'Call Anna', 'Call Anna at ten'],
  ['its beginning once more', '- [ ] Call Ann', 'Call Ann', '- [ ] Call Anna'],
  ['the rest of a Chinese line', '- 给安娜打电话明天下午三点', '给安娜打电话', '给安娜打电话明天下午三点'],
])('%s is refused', (_, text, old_string, new_string) => {
  // Each of these would change the wrong thing or double something: "Call Anna" to "Call Anna at
  // ten" would give "- Call Anna at ten at ten".
  expect(replaceText(text, { old_string, new_string })).toHaveProperty('error');
});

/**
 * Has " - " with a blank on both sides just once, beside front matter, list signs and 8-9, none of
 * which may change with it.
 */
const LIST = '---\ntags: [home]\n---\n- tea - green\n\t- 8-9\n';

test.each([
  [LIST, ' - ', ' – ', LIST.replace('tea -', 'tea –')],
  [LIST, '\t', '    ', LIST.replace('\t', '    ')],
  ['Sie konnten, wir könnten', 'konnten', 'durften', 'Sie durften, wir könnten'],
  ["Bob’s tea, Bob's 12, 120", "Bob's", "Ada's", "Bob’s tea, Ada's 12, 120"],
  ['12, 120', '12', '15', '15, 150'],
  ['a - b — c', '—', '–', 'a - b – c'],
  ['你好，世界,', '，', ',', '你好,世界,'],
  ['5\u00a0km, 5 km', '\u00a0', ' ', '5 km, 5 km'],
  ['a\r\n* b\n* c *\r\n', '\n* ', '\n- ', 'a\r\n- b\r\n- c *\r\n'],
  ['# A\n## B\n### C', '# ', '## ', '## A\n### B\n#### C'],
  ['Mia came. I saw Mia.', 'Mia', '[[Mia]]', '[[Mia]] came. I saw [[Mia]].'],
  ['See [[Mia]]. I saw Mia.', 'Mia', '[[Mia]]', undefined],
  ['Mia Berger came. I saw Mia.', 'Mia', 'Mia Berger', undefined],
  ['- tea\n- [ ] milk', '- ', '- [ ] ', undefined],
  ['a,b, c', ',', ', ', undefined],
  ['**tea** and *milk*', '*', '**', undefined],
])('in %j, all %j to %j gives %j', (text, old_string, new_string, expected) => {
  // Here the letters count exactly, even inside a number, so "12, 120" becomes "15, 150". An
  // expected undefined stands for a refusal.
  const replaced = replaceText(text, { old_string, new_string, replace_all: true });
  expect('text' in replaced ? replaced.text : undefined).toBe(expected);
});

test.each([
  ['a link', 'See [[Anna]]. I saw Anna.\nAnna came.\nShe saw [[Anna]].', 'Anna', '[[Anna]]'],
  ['a link that has the name twice', 'See [[Anna B|Anna]].\nAnna came.', 'Anna', '[[Anna B|Anna]]'],
  ['a name', 'Mia\nMia Berger came.\nI saw Mia.\nMia', 'Mia', 'Mia Berger'],
  [
    'more tasks than are shown',
    `- [ ] a\n- ${Array.from('bcdefghijklmnopqrstuvwxyz').join('\n- ')}`,
    '- ',
    '- [ ] ',
  ],
])('who does what the answers say changes each place once: %s', (_, original, old_string, new_string) => {
  const complete = (part: string) =>
    part
      .split(new_string)
      .map((rest) => rest.replaceAll(old_string, new_string))
      .join(new_string);
  // Reads text at the time of the call, so it may run only after the declaration below and then
  // sees each change made since.
  const replaceAll = () => replaceText(text, { old_string, new_string, replace_all: true });
  let text = original;
  let answer = replaceAll();
  // Goes on while the hint asks for single changes. An answer may show just some of the places,
  // hence the rounds, and the limit of 9 ends a loop that gets nowhere.
  for (let calls = 0; 'error' in answer && answer.hint.includes('only these') && calls < 9; calls++) {
    for (const place of answer.places ?? []) {
      const edited = replaceText(text, { old_string: place, new_string: complete(place) });
      if ('text' in edited) text = edited.text;
    }
    answer = replaceAll();
  }
  expect(text).toBe(complete(original));
  expect(answer).toMatchObject({ hint: expect.stringContaining('has it already') });
});

test('a text with other accents or marks is shown, so that the next edit finds it', () => {
  const edit = { old_string: 'tres', new_string: 'peu', replace_all: true };
  expect(replaceText('Du thé,\nun café très noir\n', edit)).toMatchObject({ nearest: 'un café très noir' });
});

test('long texts and those that nearly stand at very many places hold nothing up', () => {
  const startedAt = cpuTime();
  const words = Array.from({ length: 8000 }, (_, index) => `it’s ${index}`).join(' ');
  const old_string = words.replaceAll('’', "'");
  expect(replaceText(words, { old_string, new_string: `${old_string}!` })).toMatchObject({
    text: `${words}!`,
  });
  // From nearly every "it’s a " some 4200 characters fit before the missing b. Comparing anew from
  // each of the 100,000 starts would take hundreds of millions of steps.
  const nearly = { old_string: `${"it's a ".repeat(600)}b`, new_string: 'x' };
  expect(replaceText('it’s a '.repeat(100_000), nearly)).toHaveProperty('error');
  // All 5000 places share one line of 50,000 characters, so looking at the whole line for each
  // place would be slow.
  const onOneLine = { old_string: 'tea', new_string: 'coffee', replace_all: true };
  expect(replaceText('tea, then '.repeat(5000), onOneLine)).toMatchObject({ replacements: 5000 });
  expect(cpuTime() - startedAt).toBeLessThan(5000);
});
