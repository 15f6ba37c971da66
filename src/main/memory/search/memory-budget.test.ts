/*
 * Checks how memories are chosen by score within a token budget, and how a long text is replaced
 * by its summary or cut at a byte limit.
 */
import { expect, test } from 'vitest';

import { pickItemText, selectWithinBudget, truncateToTokens } from './memory-budget';

const item = (score: number, content = 'abc', summary: string | null = null) => ({
  entryId: String(score),
  category: 'general',
  score,
  content,
  summary,
});
const select = (scores: number[], budget: number) =>
  selectWithinBudget(
    scores.map((score) => item(score)),
    budget,
  ).map(({ score }) => score);

test('the best memories are taken until the budget is used up, the first one always', () => {
  expect(select([0.5, 0.9, 0.7], 100)).toEqual([0.9, 0.7, 0.5]);
  // Each text counts as one token, so three of the four fit and the lowest score is left out.
  expect(select([0.5, 0.9, 0.7, 0.6], 3)).toEqual([0.9, 0.7, 0.6]);
  expect(selectWithinBudget([item(1, 'x'.repeat(400))], 1)).toMatchObject([
    { tokens: 100, truncated: false },
  ]);
  expect(select([], 9)).toEqual([]);
});

const long = 'x'.repeat(4000);
/**
 * A cap of 50 tokens is 200 bytes; 4 are reserved for the ellipsis, which leaves 196.
 */
const cut = `${'x'.repeat(196)}…`;
test.each([
  ['short', null, 'short', false],
  [long, null, cut, true],
  [long, 'in short', 'in short', true],
  [long, long, cut, true],
  [long, ' \n', cut, true],
])('%.9j with the summary %.9j', (content, summary, text, truncated) => {
  expect(pickItemText({ content, summary }, 50)).toEqual({ text, truncated });
});

test('no character is cut in two', () => {
  expect(truncateToTokens('记忆'.repeat(9), 4)).toBe('记忆记忆…');
  // Of 16 bytes 12 remain, which ends inside the third emoji, so the cut moves back to byte 10.
  expect(truncateToTokens(`ab${'😀'.repeat(9)}`, 4)).toBe('ab😀😀…');
  expect(truncateToTokens('x'.repeat(800), 200)).toHaveLength(800);
});
