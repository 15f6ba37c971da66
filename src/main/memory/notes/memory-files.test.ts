/*
 * Checks the format of the notes without a disk or a database: what entryToMarkdown writes,
 * parseMemoryMarkdown must read back unchanged, even after another editor has saved it. Further
 * tests cover file names, folders and the notes about all memories. They share one entry and
 * override single fields of it.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';

import { newMemoryEntry } from '../store/memory-entry-utils';
import {
  aggregate,
  buildIndexMd,
  buildMemoryMd,
  entryToMarkdown,
  entryToRelPath,
  parseMemoryMarkdown,
  slugifyContent,
} from './memory-files';

/**
 * The text contains a colon and a line of three dashes, which must not be taken for a property or
 * the end of the frontmatter. The two dates differ by one millisecond, so a loss of precision
 * would show.
 */
const entry = newMemoryEntry({
  id: 'agent-1',
  content: 'One: two\n\n---\nthree',
  category: 'preference',
  source: 'agent',
  provenance: 'conv:msg',
  score: 0.72,
  created_at: 1_750_080_000_000,
  updated_at: 1_750_080_000_001,
  content_hash: 'a1b2',
  conflict_with: ['id-2', 'id-3'],
});

test('a memory survives being written and read', () => {
  const text = entryToMarkdown(entry);
  // There is no content_updated_at line, because it is left out while its value is empty; reading
  // then falls back to updated_at.
  expect(text).toBe(`---
id: agent-1
category: preference
source: agent
layer: semantic
state: active
score: 0.72
recall_count: 0
content_hash: a1b2
token_count: 0
created_at: 2025-06-16T13:20:00.000Z
updated_at: 2025-06-16T13:20:00.001Z
last_recalled_at: 
expires_at: 
provenance: conv:msg
parent_id: 
summary: 
conflict_with: ["id-2","id-3"]
enabled: true
---

One: two

---
three
`);
  expect(parseMemoryMarkdown(text)).toEqual(entry);
  // A byte order mark and Windows line breaks must not change the result.
  expect(parseMemoryMarkdown(`\uFEFF${text.replaceAll('\n', '\r\n')}`)).toEqual(entry);
});

test('a text has a date of its own, until somebody changes it without this date', () => {
  const corrected = { ...entry, content_updated_at: entry.created_at };
  const text = entryToMarkdown(corrected);
  expect(parseMemoryMarkdown(text)).toEqual(corrected);
  // The date no longer fits the changed text, so parseTextDate rejects it and updated_at counts
  // instead.
  expect(parseMemoryMarkdown(text.replace('One: two', 'One: three')).content_updated_at).toBe(
    entry.updated_at,
  );
});

test('other programs can read the properties, and may put quotes around them', () => {
  const odd = {
    ...entry,
    category: 'work: "big"',
    summary: "Deadline: Friday, it's #1",
    provenance: '"x\\y" z',
  };
  const text = entryToMarkdown(odd);
  expect(parseMemoryMarkdown(text)).toEqual(odd);
  const { id, category, summary, provenance } = odd;
  // A real YAML parser reads the part between the first two lines of dashes, so the quotes must be
  // valid beyond the program's own reader.
  expect(parse(text.split('---')[1] ?? '')).toMatchObject({ id, category, summary, provenance });
  const saved = text.replace('id: agent-1', "id: 'agent-1'").replace('enabled: true', 'enabled: "true"');
  expect(parseMemoryMarkdown(saved)).toEqual(odd);
});

// A missing property gets its default, but an unusable one does not: "score: high" gives 0 instead
// of 0.5, an empty state stays empty, and "yes" does not count as enabled.
test.each([
  ['no frontmatter', ' A thought \n', { id: '', content: 'A thought', source: 'import' }],
  ['no end', '---\nid: a\nx', { id: '' }],
  [
    'odd values',
    '---\nid: a\nscore: high\nenabled: yes\nstate:\n: x\ncreated_at: soon\n---\n\nx\n',
    { id: 'a', content: 'x', score: 0, enabled: false, state: '', recall_count: 0 },
  ],
])('a note with %s is read leniently', (_, text, expected) => {
  expect(parseMemoryMarkdown(text)).toMatchObject(expected);
});

// In the last case the cut after 24 characters leaves a space at the end, which becomes a second
// hyphen before the hash. Names with nothing usable left become "memory".
test.each([
  ['用户偏好深色模式', '用户偏好深色模式-h'],
  ['a/b\\c:d*e?f<g>h|i"j', 'a-b-c-d-e-f-g-h-i-j-h'],
  ['?*/\n', 'memory-h'],
  ['a\0b', 'a-b-h'],
  ['...', 'memory-h'],
  ['.env lies in /srv', 'env-lies-in-srv-h'],
  ['twenty three characters and more', 'twenty-three-characters--h'],
])('%j names its note %j', (content, slug) => expect(slugifyContent(content, 'h')).toBe(slug));

test('a note lies in the folder of its category until it is archived', () => {
  const content = 'x';
  expect(entryToRelPath({ ...entry, content, state: 'pinned' })).toBe('preference/x-a1b2.md');
  expect(entryToRelPath({ ...entry, content, state: 'archived', content_hash: null })).toBe(
    '_archive/x-nohash.md',
  );
});

test('the notes about all memories leave out archived ones', () => {
  const { pinned, prefs, indexEntries } = aggregate([
    { ...entry, state: 'pinned', content: 'first' },
    { ...entry, state: 'pinned', content: 'second', category: 'todo', enabled: false },
    { ...entry, state: 'archived', category: 'news' },
    { ...entry, state: 'stale', content: 'x'.repeat(50) },
  ]);
  expect(prefs).toHaveLength(2);
  // "second" is disabled but still listed, as aggregate looks at the state alone.
  expect(buildMemoryMd(pinned)).toMatch(/^# Memory\n\n> .*\n\nfirst\n§\nsecond\n$/);
  expect(buildMemoryMd([])).toMatch(/。\n\n\n$/);
  // The title of 50 characters is cut to 40.
  expect(buildIndexMd(indexEntries)).toContain(
    `\n\n## preference\n\n2 条记忆\n  - first\n  - ${'x'.repeat(40)}\n\n## todo\n\n1 条记忆\n  - second\n`,
  );
});
