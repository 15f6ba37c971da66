/*
 * Sends messages through `packPieces` and `unpackPieces` and checks that they come back equal,
 * whether devalue, JSON or a separate text carries them.
 */
import { expect, test } from 'vitest';

import { packPieces, unpackPieces } from './wire';

/**
 * With 200 items the list passes `LONG_LIST`, so its content decides whether JSON takes it.
 */
const list = (item: unknown) => Array.from({ length: 200 }, () => item);
const circular: { self?: unknown } = {};
circular.self = circular;

// The first two cases fall on either side of `MUCH_TEXT`: 2000 long characters for 8 values an
// item go as JSON, 8000 for 3 values do not.
test.each([
  ['plain records', { id: 'a', tags: ['x'], score: 0.5, on: true, note: null, text: 'é'.repeat(2000) }],
  ['long texts', { id: 'a', text: '"é"\n'.repeat(2000) }],
  ['missing values', { id: 'a', title: undefined }],
  ['dates', { at: new Date(0) }],
  ['maps', new Map([['a', 1]])],
  ['numbers that JSON cannot write', [Number.NaN, -0, Infinity]],
  ['circular records', circular],
])('a long list of %s arrives unchanged', (_, item) => {
  expect(unpackPieces(packPieces(['answer', 1, { list: list(item) }]))).toStrictEqual([
    'answer',
    1,
    { list: list(item) },
  ]);
});

test('arguments of a tool with any key arrive unchanged', () => {
  const args = '{"__proto__":{"path":"a.md"},"text":"b"}';
  // `JSON.parse` makes "__proto__" an own key, which devalue refuses, so `args` has to travel as
  // JSON although it is no list.
  const [, , received] = unpackPieces(packPieces(['answer', 1, { args: JSON.parse(args) }]));
  expect(JSON.stringify(received)).toBe(`{"args":${args}}`);
});
