import { expect, test } from 'vitest';

import { decideDrop } from './decide-drop';

test.each([
  ['a', 'folder:f1', { folderId: 'f1' }], // also when it is pinned
  ['x', 'folder:f1', { folderId: 'f1' }],
  ['c', 'a', { pinnedIds: ['c', 'a', 'b'] }],
  ['a', 'b', { pinnedIds: ['b', 'a', 'c'] }],
  ['a', 'a', undefined],
  ['a', undefined, undefined],
  ['a', 'x', undefined], // only pinned ones have an order
  ['x', 'a', undefined],
])('%s on %s', (dragged, target, drop) => {
  expect(decideDrop(dragged, target, ['a', 'b', 'c'])).toEqual(drop);
});
