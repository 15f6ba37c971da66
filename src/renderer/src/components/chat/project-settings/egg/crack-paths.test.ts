/*
 * Pins the crack geometry: lower, fractional or excessive counts must yield a prefix of the full
 * list.
 */
import { expect, test } from 'vitest';

import { generateCrackPaths } from './crack-paths';

test('cracks grow with the evolutions, and none of them ever moves', () => {
  const all = generateCrackPaths(6);
  expect(all.map((path) => path.length)).toEqual([9, 5, 5, 5, 5, 5]);
  // The five branches start at points 2 to 6 of the main crack.
  expect(all.slice(1).map(([start]) => start)).toEqual(all[0]?.slice(2, 7));
  for (const [count, shown] of [
    [-1, 0],
    [0.9, 0],
    [1, 1],
    [2.9, 2],
    [5, 5],
    [700, 6],
  ] as const) {
    expect(generateCrackPaths(count)).toEqual(all.slice(0, shown));
  }
});
