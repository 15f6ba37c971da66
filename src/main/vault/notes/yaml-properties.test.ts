/*
 * Checks the tags and titles that need more than the line-based parser, first through `readTags`
 * alone, then through `parseNote`, which replaces only values that were left unread.
 */
import { expect, test } from 'vitest';

import { parseNote, readTags } from './yaml-properties';

// Values stay texts, so 1.10 keeps its zero. An item with a key, such as "work: yes", is no
// scalar, and the whole list then gives no tags.
test.each([
  ['tags: [a, "b c"] # two', ['a', 'b c']],
  [`tags: ["a # 1", 'Rome, Italy', it's] # isn't`, ['a # 1', 'Rome, Italy', "it's"]],
  ['tags: [\n  a,\n  b\n]', ['a', 'b']],
  ['tags:\n- a\n  # why\n- "#work"\n- #home', ['a', '#work', '#home']],
  ['tags: a', ['a']],
  ['tags:\nother: b', []],
  ['tags: []', []],
  ['tags: [a, b]  # why\r', ['a', 'b']],
  ['tags: ["say \\"hi\\"", \'it\'\'s\']', ['say "hi"', "it's"]],
  ['tags: >-\r\n  a,\r\n  b\r', ['a', 'b']],
  ['tags: &mine\n  - 2026\n  - 1.10', ['2026', '1.10']],
  ['tags:\n  - work: yes', []],
  ['tags: #a #b', ['#a', '#b']],
  ['tags: null', []],
])('tags are found in %j', (lines, tags) => {
  expect(readTags(`---\n${lines}\n---\n`)).toEqual(tags);
});

test('a note has the tags and the title that other programs write, and otherwise what its lines say', () => {
  const { frontmatter, body } = parseNote(
    '---\ntitle: >-\n  A long\n  title\ntags:\n  - a\n  - "b"\n---\nText',
  );
  expect([frontmatter.title, frontmatter.tags, body]).toEqual(['A long title', ['a', 'b'], 'Text']);
  expect(parseNote('---\ntags: [a] # b, or [c]\n---\n').frontmatter).toEqual({ tags: ['a'] });
  // Neither value looks unread, so the quotes of the title stay and the tags remain one text.
  expect(parseNote('---\ntitle: "A"\ntags: a, b\n---\n').frontmatter).toEqual({ title: '"A"', tags: 'a, b' });
});
