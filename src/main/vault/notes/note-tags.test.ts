/*
 * Checks that list items stay whole, even with commas or "#", while a plain or folded text is
 * split into several tags.
 */
import { expect, test } from 'vitest';

import { readTags } from './note-tags';

test.each([
  ['tags: [a, "Rome, Italy"] # two', ['a', 'Rome, Italy']],
  ['tags:\n- a\n  # why\n- "#work"\n- #home', ['a', '#work', '#home']],
  ['tags: >-\r\n  a,\r\n  b\r', ['a', 'b']],
  ['tags: #a #b', ['#a', '#b']],
  ['tags: []', []],
  ['tags: null', []],
  ['other: b', []],
])('tags are found in %j', (lines, tags) => {
  expect(readTags(`---\n${lines}\n---\n`)).toEqual(tags);
});
