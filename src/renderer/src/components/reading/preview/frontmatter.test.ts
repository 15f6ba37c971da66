/*
 * Checks how a note is split into properties and body, what type each plain YAML value gets, and
 * how code is fenced. Table rows go through the real parser, so a row covers the value that is
 * read and the type worked out from it.
 */
import { expect, test } from 'vitest';

import { wrapInCodeFence } from './file-language';
import { extractFrontmatter, getPropertyType, parseYAMLFrontmatter } from './frontmatter';

test.each([
  ['---\na: 1\n---\nbody', { a: 1 }, 'body'],
  ['\uFEFF---\na: 1\n---\nbody', { a: 1 }, 'body'],
  ['---  \r\na: 1\r\n---\r\nbody', { a: 1 }, 'body'],
  ['---\n\n---\nbody', {}, 'body'],
  ['text\n---\na: 1\n---\n', null, 'text\n---\na: 1\n---\n'],
])('%j', (text, properties, body) => {
  const found = extractFrontmatter(text);
  expect([found.properties && Object.fromEntries(found.properties), found.body]).toEqual([properties, body]);
});

// Text stays text where a number would lose something: 007 and +49171234567 begin like codes,
// 12345678901234567890 is beyond the largest safe integer, and Number() gives NaN for -0x1A.
test.each([
  ['a: "x: y"', 'x: y', 'text'],
  ["a: 'true'", 'true', 'text'],
  ['a: true', true, 'boolean'],
  ['a: True', 'True', 'text'],
  ['a: 007', '007', 'text'],
  ['a: +49171234567', '+49171234567', 'text'],
  ['a: 12345678901234567890', '12345678901234567890', 'text'],
  ['a: -0.50', -0.5, 'number'],
  ['a: 0', 0, 'number'],
  ['a: 1e3', 1000, 'number'],
  ['a: 0x1A', 26, 'number'],
  ['a: -0x1A', '-0x1A', 'text'],
  ['a:', '', 'text'],
  ['a: [x, "y, z", 2]', ['x', 'y, z', 2], 'list'],
  ['a: []', [''], 'list'],
  ['a: gone\n# note\n\n- x\n  - 2', ['x', 2], 'list'],
  ['a: >-\n  A title: it is\r\n  folded\n\nb: 1', 'A title: it is folded', 'text'],
  ['b: |\n  - x\na: 2', 2, 'number'],
  ['a: 2024-05-01', '2024-05-01', 'date'],
  ['a: 2024-05-01 09:30:10', '2024-05-01 09:30:10', 'date'],
  ['a: 2024/05/01', '2024/05/01', 'text'],
])('%j', (text, value, type) => {
  expect(parseYAMLFrontmatter(text).get('a')).toEqual(value);
  expect(getPropertyType(value)).toBe(type);
});

test('keys inside a key stand beside it, and one that comes again keeps its place', () => {
  // A Map keeps the place of a key's first insertion, so a stays in front with its later value 3.
  expect([...parseYAMLFrontmatter('a:\n  b: 1\n- \nc: 2\na: 3')]).toEqual([
    ['a', 3],
    ['b', ['']],
    ['c', 2],
  ]);
});

test('no run of backticks in a file ends its code', () => {
  expect(wrapInCodeFence('a', 'text')).toBe('```text\na\n```');
  expect(wrapInCodeFence('`````', 'text')).toBe('``````text\n`````\n``````');
  // Here 300,000 runs of one backtick are measured; the longest is 1, so the fence stays at three.
  expect(wrapInCodeFence('`a'.repeat(300_000), 'text')).toMatch(/^```text\n`a/);
});
