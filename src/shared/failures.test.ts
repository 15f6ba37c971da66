/*
 * Guards the order of the table, where the first match wins: the text of each row, filled in, must
 * lead back to that row.
 */
import { expect, test } from 'vitest';

import { type Failure, FAILURES, fill, findFailure } from './failures';

test('no row takes the words of a later one', () => {
  // {n} matches only digits, points and commas, so "tea" cannot fill it.
  const values = { n: 3, status: 500, line: 1, column: 2 };
  const found = Object.entries<Failure>(FAILURES).map(([name, { text }]) => {
    const example = text.replace(/\{(\w+)\}/g, (_, key: string) =>
      fill(`{${key}}`, { [key]: 'tea', ...values }),
    );
    const row = findFailure(example)?.row;
    return [name, Object.keys(FAILURES).find((other) => FAILURES[other as keyof typeof FAILURES] === row)];
  });
  expect(found.filter(([name, other]) => name !== other)).toEqual([]);
});
