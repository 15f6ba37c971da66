/*
 * Pins down how the properties block of a note is read, written and edited, and how its words are
 * counted. The cases compare whole strings, because an edit has to leave untouched lines, line
 * ends and the body exactly as they were. Others feed in long repetitive input and values that
 * imitate the block's own syntax.
 */
import { expect, test } from 'vitest';

import { cpuTime } from '../../../../tests/support/cpu-time';
import {
  countWords,
  editFrontmatter,
  parseFrontmatter,
  readBody,
  replaceBody,
  serializeFrontmatter,
} from './frontmatter';

test('a note is split into properties and body', () => {
  const raw = '---\r\ntitle: "A: b"\r\ntags: [x, \'y\']\r\n---\r\nBody\n';
  expect(parseFrontmatter(raw)).toEqual({ frontmatter: { title: 'A: b', tags: ['x', 'y'] }, body: 'Body\n' });
  expect(parseFrontmatter('Body')).toEqual({ frontmatter: {}, body: 'Body' });
});

test.each([
  "'",
  '"',
  "''",
  '\\"',
  '[',
  '["a',
  ',"',
  '# ',
  ' #',
  '&a ',
  '- ',
  ' ',
  '\n ',
  '\n- ',
  'a:\n ',
  '|\n',
])('properties that repeat %j take no time', (piece) => {
  // The five openings put the piece into a plain value, a list, both kinds of quotes and an
  // indented block. The limit holds for all five parses together, so a pattern that backtracks
  // over 50,000 repeats exceeds it.
  const start = cpuTime();
  for (const before of ['a: ', 'a: [', 'a: "', "a: '", 'a:\n']) {
    parseFrontmatter(`---\n${before}${piece.repeat(50_000)}\n---\n`);
  }
  expect(cpuTime() - start).toBeLessThan(2500);
});

test('values are written one to a line, and cannot break out of theirs', () => {
  expect(serializeFrontmatter({ a: 1, b: true, c: ['x', 'y'], gone: null, absent: undefined }, 'Body')).toBe(
    '---\na: 1\nb: true\nc: ["x", "y"]\n---\nBody',
  );
  // With no value left, not even an empty pair of rules is written.
  expect(serializeFrontmatter({ a: undefined }, 'Body')).toBe('Body');

  // Each run of line breaks becomes one space, so `---` and `owner: me` stay inside the title. In
  // a list, the double quote also turns into a single one, since it would close the item.
  const hostile = serializeFrontmatter({ title: 'A\n---\r\nowner: me', tags: ['x"\n---\ny', 'z'] }, 'Body');
  expect(parseFrontmatter(hostile)).toEqual({
    frontmatter: { title: 'A --- owner: me', tags: ["x' --- y", 'z'] },
    body: 'Body',
  });
});

const HAND_WRITTEN = `---
# mine
tags:
- home

  # the garden too
  - "garden"
related: [[Home]]
summary: >
  Two lines,

  folded.
status: open   # soon
---
Body
`;

// A replaced property loses all its lines, including the comments among them: `# the garden too`
// goes with `tags`, and `# soon` with `status`. The comment `# mine` stands above and stays. Of a
// repeated key only the last line changes, and a byte-order mark remains the first character.
test.each([
  ['nothing named', HAND_WRITTEN, {}, HAND_WRITTEN],
  [
    'a text, a list and a new property',
    HAND_WRITTEN,
    { status: 'done', tags: ['home', 'new'], area: 'Work' },
    '---\n# mine\ntags: ["home", "new"]\nrelated: [[Home]]\nsummary: >\n  Two lines,\n\n  folded.\nstatus: done\narea: Work\n---\nBody\n',
  ],
  [
    'a folded text that goes',
    HAND_WRITTEN,
    { summary: undefined, status: null },
    '---\n# mine\ntags:\n- home\n\n  # the garden too\n  - "garden"\nrelated: [[Home]]\n---\nBody\n',
  ],
  ['Windows line ends', '---\r\na: 1\r\n---\r\nx\r\n', { b: 2 }, '---\r\na: 1\r\nb: 2\r\n---\r\nx\r\n'],
  ['a note without a block', 'Body\n', { a: 1 }, '---\na: 1\n---\nBody\n'],
  ['a closing line that ends the file', '---\na: 1\n---', { b: 2 }, '---\na: 1\nb: 2\n---\n'],
  ['the last property gone', '---\na: 1\n---\nBody', { a: null }, 'Body'],
  ['a byte-order mark', '\uFEFFBody', { a: 1 }, '\uFEFF---\na: 1\n---\nBody'],
  ['an empty block', '---\n---\nBody', { a: 1 }, '---\na: 1\n---\nBody'],
  [
    'a page that begins with a rule',
    '---\nText\n\n---\nMore',
    { a: 1 },
    '---\na: 1\n---\n---\nText\n\n---\nMore',
  ],
  ['a repeated line', '---\na: 1\na: 2\n---\n', { a: 3 }, '---\na: 1\na: 3\n---\n'],
])('an edit changes only the named lines: %s', (_, raw, changes, expected) => {
  expect(editFrontmatter(raw, changes)).toBe(expected);
});

test.each([
  ['---\r\na: >\r\n  folded\r\n---\r\nOld', '---\r\na: >\r\n  folded\r\n---\r\nNew'],
  ['---\na: 1\n---', '---\na: 1\n---\nNew'],
  ['Old', 'New'],
])('in %j only the text below the properties is replaced', (raw, expected) => {
  expect(replaceBody(raw, 'New')).toBe(expected);
  // Reading the expected text back shows that the new body starts right after the closing rule,
  // also where that rule had ended the file without a line break.
  expect(readBody(expected)).toBe('New');
});

// `你好 world` gives two characters and one word. In the last row both links with a target vanish,
// but `[`, `]` and the lone comma still count, next to `Call`, `[[Anna]]`, `about` and `see`:
// seven.
test.each([
  ['你好 world', 3],
  ['---\ntitle: not counted\n---\nwell-known `code` words', 2],
  ['```\nonly code\n```', 0],
  ['- [ ] Call [[Anna]] about ![a flat](flat.png), see [her site](https://a.b)', 7],
])('%j has %i words', (text, words) => expect(countWords(text)).toBe(words));
