/*
 * Checks, with rows that are ten pixels high, which scroll position anchorScroll returns after
 * rows arrive, leave or move.
 */
import { expect, test } from 'vitest';

import { anchorScroll } from './useVirtualRows';

const place = (keys: string) =>
  keys.split('').map((key, index) => ({ key, top: index * 10, height: 10, element: null as never }));

// With the view at 30, a new X moves d, e and f from 30, 40 and 50 down by 10, hence 40.
test.each([
  ['a new first row arrives at the start', 'abcdefgh', 'Xabcdefgh', 0, 0],
  ['a new first row arrives above the view', 'abcdefgh', 'Xabcdefgh', 30, 40],
  ['two rows above the view go', 'abcdefgh', 'cdefgh', 30, 10],
  ['the first row in view moves to the top', 'abcdefgh', 'dabcefgh', 30, 30],
  ['a later row in view moves to the top', 'abcdefgh', 'gabcdefh', 30, 40],
  ['a group opens in view', 'abcdefgh', 'abcdXYZefgh', 30, 30],
  ['nothing of it is left', 'abcdefgh', 'XYZ', 30, 30],
])('%s', (_, before, after, scrolledTo, expected) => {
  expect(anchorScroll(place(before), place(after), scrolledTo)).toBe(expected);
});
