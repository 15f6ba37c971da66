import { expect, test } from 'vitest';

import { countLeftOut } from './sent-files';

test.each([
  [128_000, [1, 9, 10, 14, 15], [1, 9, 5, 9, 5]],
  [32_000, [5, 6, 8, 9], [5, 3, 5, 3]],
  [8000, [1, 2, 3], [1, 1, 1]],
  [4000, [1], [0]],
])('a model of %i tokens gets, of %j pictures, the newest %j', (contextWindow, pictures, kept) => {
  expect(pictures.map((count) => count - countLeftOut(count, contextWindow))).toEqual(kept);
});
