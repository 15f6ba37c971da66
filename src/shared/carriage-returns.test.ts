/*
 * Folds terminal output that uses carriage returns and expects the same text whether it arrives in
 * pieces or as one string.
 */
import { expect, test } from 'vitest';

import { applyCarriageReturns } from './carriage-returns';

test.each([
  [['Loading 1%', '\rLoading 2%', '\rdone\n'], 'done\n'],
  [['Loading 1%\r', 'Loading 2%\r', '\nnext'], 'Loading 2%\nnext'],
  [['Windows\r', '\nline ends\r\n'], 'Windows\nline ends\n'],
  [['\r\r\r', 'a\n\r\nb'], 'a\n\nb'],
  [['half\r'], 'half\r'],
])('%j is shown as %j', (pieces, shown) => {
  // The earlier result goes in again with the next piece, so the '\r' kept at the end of
  // 'Windows\r' meets its line feed and the line survives.
  const add = (text: string, piece: string) => applyCarriageReturns(text + piece);
  expect(pieces.reduce(add, '')).toBe(shown);
  expect(applyCarriageReturns(pieces.join(''))).toBe(shown);
});
