/*
 * Checks the search for a text that differs from the file only in marks hardly anyone sees,
 * together with the replacement that keeps the file's own marks. One table lists edits that
 * succeed, the other those that must be refused, and the last two tests limit the time for texts
 * that match almost everywhere.
 */
import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { findAlike, replaceAlike } from './replace-alike';

/**
 * Edits only if there is exactly one place. No place, several places and a refusal by replaceAlike
 * all give undefined.
 */
function replaceOnly(text: string, wanted: string, replacement: string): string | undefined {
  const [place, ...others] = findAlike(text, wanted);
  return place && others.length === 0 ? replaceAlike(text, place, replacement) : undefined;
}

const TABLE = '| a    | b   |\n|------|-----|\n| tea  | 3   |\n';

// Only what differs between the second and third text is changed: cat becomes cow, and the curly
// quotes stay. Added lines follow the file: eight blanks become two tabs where four blanks stand
// for one, and a new line gets \r\n where the file has it.
test.each([
  ['Bob’s cat isn’t “big”', `Bob's cat isn't "big"`, `Bob's cow isn't "big"`, 'Bob’s cow isn’t “big”'],
  ['你好，世界（一）', '你好,世界(一)', '你好,朋友(一)', '你好，朋友（一）'],
  ['Cafe\u0301 is open', 'Café is open', 'Café is closed', 'Cafe\u0301 is closed'],
  ['one  \ntwo', 'one\ntwo', 'one\n2', 'one  \n2'],
  ['one\ntwo', 'one  \ntwo ', 'one  \n2 ', 'one\n2'],
  ['It’s good', "It's ", "It's very ", 'It’s very good'],
  ['a\r\nit’s\r\n', "a\nit's", "a\nb\nit's", 'a\r\nb\r\nit’s\r\n'],
  ['a\r\nit’s\r\nb', "\nit's", '', 'a\r\nb'],
  ['- 🎉 It’s 🎉', "🎉 It's 🎉", "🎉 It's 🎂", '- 🎉 It’s 🎂'],
  [
    '| a   |\n|-----|\n| it’s |',
    "| a |\n|---|\n| it's |",
    "| a | b |\n|---|---|\n| it's | c |",
    '| a   | b |\n|-----|---|\n| it’s | c |',
  ],
  // An added line is indented like those around it.
  ['- a\n\t- b\n\t- c\n', '- a\n    - b', '- a\n    - b\n        - x', '- a\n\t- b\n\t\t- x\n\t- c\n'],
  ['- a\n    - b', '- a\n\t- b', '- a\n\t- b\n\t- x', '- a\n    - b\n    - x'],
  [
    TABLE,
    '| a | b |\n| --- | --- |\n| tea | 3 |',
    '| a | b |\n| --- | --- |\n| tea | 5 |',
    TABLE.replace('3', '5'),
  ],
])('in %j, %j becomes %j', (text, wanted, replacement, after) => {
  expect(replaceOnly(text, wanted, replacement)).toBe(after);
});

// Those with 'x' already fail at the search, for want of a single place. The last three are found,
// but they change the marks themselves, so replaceAlike refuses.
test.each([
  ['another word', 'It’s green', "It's red", 'x'],
  ['another case', 'It’s Green', "It's green", 'x'],
  ['another accent', 'It’s cafe\u0301', "It's cafe", 'x'],
  ['more blanks before a line', '- a\n    - it’s', "- a\n  - it's", 'x'],
  ['more blanks before the first line', '    - it’s', "  - it's", 'x'],
  ['an empty line more', '# T\n\nIt’s', "# T\nIt's", 'x'],
  ['two places', 'It’s a. It’s a.', "It's a.", 'x'],
  ['two places at different levels', '\t- it’s\n\t\t- it’s', "    - it's", 'x'],
  ['a change of the marks', '“Hi” you', '"Hi" you', "'Hi' there"],
  ['a change of blanks', 'It’s  \nme', "It's\nme", "It's  \nme"],
  ['a change of an indentation', '- a\n\t- b', '- a\n    - b', '- a\n- b'],
])('%s is left to the model', (_, text, wanted, replacement) => {
  expect(replaceOnly(text, wanted, replacement)).toBeUndefined();
});

test('a text that nearly stands at very many places holds nothing up', () => {
  const startedAt = cpuTime();
  expect(replaceOnly('it’s a '.repeat(100_000), `${"it's a ".repeat(600)}b`, 'x')).toBeUndefined();
  // The letters agree at nearly 100,000 places, but the line breaks do not. A try costs at least
  // 420 steps for 4200 characters, so the limit of 1,000,000 ends the search by the 2381st.
  expect(replaceOnly('it’s a \n'.repeat(100_000), `${"it's a ".repeat(600)}`, 'x')).toBeUndefined();
  // Time of the processor, so that waiting for other processes does not count.
  expect(cpuTime() - startedAt).toBeLessThan(5000);
});

test('the empty cells of a table hold nothing up', () => {
  // The texts differ only in the mark behind 18 empty cells. A pattern that could divide the
  // blanks in several ways would try all combinations before giving up.
  const table = (mark: string) => `| Tea |${'  |'.repeat(18)} ${mark} |\n`;
  const startedAt = cpuTime();
  expect(replaceOnly(table('✓'), table('✗'), table('–'))).toBeUndefined();
  expect(cpuTime() - startedAt).toBeLessThan(500);
});
