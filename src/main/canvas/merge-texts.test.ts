/*
 * Runs mergeTexts over small texts in which each word stands for a line, and expects the same
 * result whichever side comes first.
 */
import { expect, test } from 'vitest';

import { mergeTexts } from './merge-texts';

test.each([
  ['one two three', 'ONE two three', 'one two three four', 'ONE two three four'],
  ['one two three', 'one three', 'one two THREE', 'one THREE'],
  ['one two three', 'one two 2.5 three', 'one 1.5 two three', 'one 1.5 two 2.5 three'],
  ['one one one', 'one one', 'zero one one one', 'zero one one'],
  ['one two three', 'one TWO three', 'one 2 three', undefined],
  ['one two three', 'one two three four', 'one two three 4', undefined], // nobody knows which comes first
  ['one two three', 'ONE two THREE', 'one TWO three', undefined],
])('of %j, the changes to %j and to %j make %j', (base, one, other, merged) => {
  // Rows that expect a conflict hold undefined, which stays undefined here and so compares
  // directly with what mergeTexts returns.
  const lines = (text?: string) => text?.replaceAll(' ', '\n');
  const merge = (a: string, b: string) => mergeTexts(lines(base)!, lines(a)!, lines(b)!);
  expect([merge(one, other), merge(other, one)]).toEqual([lines(merged), lines(merged)]);
});
