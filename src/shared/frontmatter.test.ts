/*
 * Checks the property reader against a full YAML parser, and against fixed results where that
 * parser fails or reads something else than meant. Both sides get the same lines, so a case in the
 * first table needs no expected value. Splitting a note from its properties is tested apart.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';

import { readProperties, splitNote } from './frontmatter';

/**
 * The identity function stands in for `readPlain`, so numbers and dates stay text and can be
 * compared as written.
 */
const read = (lines: string) => Object.fromEntries(readProperties(lines, (text) => text));

test.each([
  ['phone: 0171 234'],
  ['phone: 007'],
  ["title: 'It''s summer'"],
  ['title: "It\'s \\"hot\\""   # why'],
  ['title: "C:\\\\Notes \\u00fc \\xe9 \\U0001F331"'],
  ['title: "a long \\\n  \\ text"'],
  ['title: Tea # a comment'],
  ["title: rock 'n roll"],
  ['title: "\'n roll # x"'],
  ['title: >-\n  A text: it is\n  folded\n\n  in two # parts'],
  ['title: |-\n  One\n    - two\n  three'],
  ['title: |-\n  Tea\n  # no comment'],
  ['title:\n  on the\n  next lines'],
  ['title: begins here\n  - and goes on'],
  ["tags: [garden, \"Rome, Italy\", 'it''s', it's] # four"],
  ['tags: [\n  garden, # mine\n  tea\n]'],
  ['tags:\n  # mine\n  - garden\n\n  - "tea: black"\n  - \'#work\''],
  ['tags:\n- garden\n- tea\ntitle: x'],
  ['tags: &mine\n  - 2026\n  - 1.10'],
  ['"title": quoted key'],
  ['url: https://example.org/#top'],
])('%j is read as other programs read it', (lines) => {
  // The failsafe schema of `yaml` keeps scalars as strings: "007" and "1.10" don't become 7 and
  // 1.1.
  expect(read(lines)).toEqual(parse(lines, { schema: 'failsafe' }));
  // Windows line breaks and a final one must not change any value, so the expected side still
  // parses the original lines.
  expect(read(`${lines.replaceAll('\n', '\r\n')}\r\n`)).toEqual(parse(lines, { schema: 'failsafe' }));
});

// In the last case the inner "title: Cover" is dropped, because the note has a "title" of its own,
// while "image" and "alt" move up beside "cover".
test.each([
  ['title: Tea: a story', { title: 'Tea: a story' }],
  ['title: "half" quoted', { title: '"half" quoted' }],
  ['title: #1 of all', { title: '#1 of all' }],
  ['title: "C:\\Users\\me"', { title: 'C:\\Users\\me' }],
  ['title: [draft] Tea', { title: '[draft] Tea' }],
  ['up: [[Home]]', { up: '[[Home]]' }],
  ['tags: #a #b', { tags: '#a #b' }],
  ['tags: gone\n- a', { tags: ['a'] }],
  ['tags: []', { tags: [''] }],
  ['tags: null\ntitle: ~', { tags: '', title: '' }],
  ['broken: [a\nno colon\ntitle: A\ntitle: B', { broken: '[a', title: 'B' }],
  [
    'cover: # below\n  image: a.png\n  more:\n    alt: A\n  title: Cover\ntitle: Tea',
    {
      cover: '',
      image: 'a.png',
      more: '',
      alt: 'A',
      title: 'Tea',
    },
  ],
])('%j, which YAML has no good reading for, is read as it is meant', (lines, properties) => {
  expect(read(lines)).toEqual(properties);
});

// The fourth line has no colon between its rules, so it counts as prose and stays in the body
// whole.
test.each([
  ['---\na: 1\n---\nBody', 'a: 1\n', 'Body'],
  ['\uFEFF---  \r\na: 1\r\n--- \r\nBody', 'a: 1\r\n', 'Body'],
  ['---\na: 1\n---', 'a: 1\n', ''], // a note of properties alone
  ['---\n---\nBody', '', 'Body'],
  ['---\nA line\n\n---\nMore', '', '---\nA line\n\n---\nMore'],
  ['Text\n---\na: 1\n---\n', '', 'Text\n---\na: 1\n---\n'],
])('%j is split', (raw, properties, body) => expect(splitNote(raw)).toMatchObject({ properties, body }));
