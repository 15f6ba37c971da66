/*
 * Holds both estimates against the counts of a tokenizer: the upper one may miss by a factor of
 * 0.6 to 1.6, the lower one must not exceed the count.
 */
import { expect, test } from 'vitest';

import { lengthWithin, maxTokensOf, minTokensOf } from './token-cost';

test.each([
  ['I planted tomatoes and basil in the garden today.', 10],
  ['我今天在花园里种了番茄和罗勒。', 20],
  ['0.482913,0.7731,58210\n0.118274,0.0937,9023', 25],
  ['f3a9c1d07b5e48229a6c', 16],
  ['aGVsbG8gd29ybGQhIFRoaXM', 15],
  ['Сегодня я посадил помидоры.', 14],
  ['const list = notes.filter(({ path }) => path !== "");', 13],
])('%j is estimated close to the %i tokens that a tokenizer counts', (text, tokens) => {
  const estimate = maxTokensOf(text);
  expect(estimate).toBeGreaterThan(tokens * 0.6);
  expect(estimate).toBeLessThan(tokens * 1.6);
  expect(minTokensOf(text)).toBeLessThanOrEqual(tokens);
  // The longest piece within 5 tokens rounds up to 5: three Chinese characters at 1.5 make 4.5,
  // and a fourth would make 6.
  expect(maxTokensOf(text.slice(0, lengthWithin(text, 5)))).toBe(5);
  expect(maxTokensOf(text.slice(-lengthWithin(text, 5, { fromEnd: true })))).toBe(5);
});
