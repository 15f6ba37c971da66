/*
 * Checks which texts quoteForYaml leaves bare and which quotes it picks, then reads each result
 * back through the YAML parser, so that a wrong choice shows as a changed value.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';

import { cpuTime } from '../../../../tests/support/cpu-time';
import { serializeFrontmatter } from './frontmatter';
import { quoteForYaml } from './yaml-text';

test.each([
  ['Plain text', 'Plain text'],
  ['2026', '2026'],
  ['https://example.org/#top', 'https://example.org/#top'],
  ['', ''],
  ['Topic: AI', '"Topic: AI"'],
  ['C #1', '"C #1"'],
  ['[[Home]]', '"[[Home]]"'],
  ['"Bees": a story', '\'"Bees": a story\''],
  ['"Bees": it\'s summer', '"\\"Bees\\": it\'s summer"'],
  ['null', '"null"'],
  ['@home and `code`', '"@home and `code`"'],
  ['%20 of a page', '"%20 of a page"'],
  ['Two\nlines: one', '"Two lines: one"'],
  ['A\u0007bell', 'A bell'],
])('%j is written as %j', (text, written) => {
  expect(quoteForYaml(text)).toBe(written);
  const read = parse(
    serializeFrontmatter({ key: written, tags: quoteForYaml(['a\\q\u0085']) }, '').replaceAll('---', ''),
  );
  // A bare 2026 comes back as a number, hence String. The pattern replaces one control character,
  // enough because no row has more.
  expect([String(read.key ?? ''), read.tags]).toEqual([text.replace(/\p{Cc}/u, ' '), ['a/q ']]);
});

test('a long row of brackets takes no time', () => {
  const started = cpuTime();
  // The 60,000 brackets exceed the 1000 characters that are still parsed, so they only gain two
  // quotes.
  expect(quoteForYaml(']'.repeat(60_000))).toHaveLength(60_002);
  expect(cpuTime() - started).toBeLessThan(100);
});
