/*
 * Checks `globToRegex` against lists of paths that a glob has to match or refuse, then its speed
 * on long rows of stars, which is measured as processor time.
 */
import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { globToRegex } from './search-walk';

test.each([
  ['*.md', ['foo.md'], ['sub/foo.md', 'foo.md.bak']],
  ['**/*.md', ['foo.md', 'a/b/foo.md'], ['foo.txt']],
  ['**/*.{png,jpg}', ['a.png', 'a/b/c.jpg'], ['a.gif', 'a.{png,jpg}']],
  ['a?c.md', ['abc.md'], ['ac.md', 'a/c.md']],
  ['src/**/*.md', ['src/a.md', 'src/sub/a.md'], ['lib/a.md']],
  ['src\\**\\*.md', ['src/a.md', 'src/sub/a.md'], ['lib/a.md']],
  ['1. Project/**', ['1. Project/a/b.md'], ['1x Project/a.md']],
  ['[abc].md', ['a.md'], ['d.md']],
  ['a{b[.md', ['a{b[.md'], ['ab.md']],
  ['**/[draft] Soup.md', ['sub/[draft] Soup.md', 'd Soup.md'], ['x Soup.md']],
  ["**/{Bob's,Anna's} trip - *.md", ['sub/Anna’s trip – Rome.md'], ['Annas trip - Rome.md']],
  ['{IMG*,img_?}.{jpg,JPG}', ['IMG_0001.JPG', 'img_1.jpg'], ['img_22.jpg', 'sub/IMG_1.jpg']],
])('%s', (pattern, matching, others) => {
  const glob = globToRegex(pattern);
  // Filtering both lists together keeps their order, so one comparison shows a path that is
  // missing as well as one too many.
  expect([...matching, ...others].filter((path) => glob.test(path))).toEqual(matching);
});

test('many stars in a row take no longer than one', () => {
  const start = cpuTime();
  // If the stars were not collapsed, each could take any share of the path, and a failing match
  // would try them all.
  expect(globToRegex(`${'*'.repeat(60)}x`).test('a/'.repeat(50))).toBe(false);
  expect(globToRegex(`${'**/'.repeat(30)}x`).test(`${'a/'.repeat(50)}y`)).toBe(false);
  expect(globToRegex('a/****/***.md').test('a/b/c/d.md')).toBe(true);
  expect(cpuTime() - start).toBeLessThan(1000);
});
