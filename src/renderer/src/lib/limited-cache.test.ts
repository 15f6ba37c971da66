/*
 * Checks in which order entries leave a full cache, one character weighing one.
 */
import { expect, test } from 'vitest';

import { LimitedCache } from './limited-cache';

test('what was used longest ago leaves a full cache first, and the newest entry always stays', () => {
  const cache = new LimitedCache<string>(4, ({ length }) => length);
  cache.set('a', '11').set('b', '22');
  cache.get('a');
  cache.set('c', '33');
  expect([...cache.keys()]).toEqual(['a', 'c']);
  // Now 2 + 1 + 1 = 4, just within the limit, so nothing leaves.
  cache.set('a', '1').set('d', '4');
  expect([...cache.keys()]).toEqual(['c', 'a', 'd']);
  cache.set('e', 'far too long');
  expect([...cache.keys()]).toEqual(['e']);
});
