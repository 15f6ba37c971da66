/*
 * Checks that cutting a long text into blocks loses nothing: joined again as for sending, the
 * blocks must give the pasted text with its line ends normalised.
 */
import { expect, test } from 'vitest';

import { cutIntoBlocks } from './cut-into-blocks';
import { SAME_LINE } from './invisible-marks';

const lines = Array.from({ length: 4000 }, (_, index) => `${index} words in a line 中文`);

/** As the blocks are sent: each on a line of its own, unless it is marked. */
const join = (blocks: string[]) => blocks.join('\n').replaceAll(`${SAME_LINE}\n`, '');

// The number is a lower limit. 9000 letters without a blank offer no place to cut, so they stay
// one block.
test.each([
  ['short', 'one\r\ntwo\rthree', 1],
  ['many lines', lines.join('\n'), 40],
  ['one long line', lines.join(' '), 40],
  ['without a blank', 'x'.repeat(9000), 1],
  ['a long word, then words', `${'x'.repeat(5000)} ${'word '.repeat(2000)}`, 4],
  ['empty lines', '\n'.repeat(9000), 2],
])('%s: the joined blocks are the pasted text', (_, text, atLeast) => {
  const blocks = cutIntoBlocks(text);
  expect(blocks.length).toBeGreaterThanOrEqual(atLeast);
  expect(join(blocks)).toBe(text.replace(/\r\n?/g, '\n'));
});

test('a cut is made at the end of a line if there is one', () => {
  // Each half has 1600 characters. The line break at 1600 lies within the first 2000, so the cut
  // falls there, drops the break and needs no mark.
  expect(cutIntoBlocks(`${'a b '.repeat(400)}\n${'c d '.repeat(400)}`)).toEqual([
    'a b '.repeat(400),
    'c d '.repeat(400),
  ]);
});
