/*
 * Checks the two sets of rules that turn the text of a note into metadata: those for display give
 * title, tags, cover and preview, those for the index give tags, link targets, tasks and days. The
 * last test holds both to a time limit on hostile markup.
 */
import { expect, test, vi } from 'vitest';

import { cpuTime } from '../../../../tests/support/cpu-time';
import { countWords } from './frontmatter';
import {
  countExternalLinks,
  countTasks,
  extractTags,
  extractWikiTargets,
  toDateString,
} from './note-figures';
import { extractNoteMetadata } from './note-metadata';

// The list in `cover` is no text, so `image` counts, and a property goes before an embedded
// picture.
test('a note shows its title, tags, cover and the beginning of its text', () => {
  const note = [
    '---\ntitle: "Plan"\ntags: a, b\ncover: [x]\nimage: cover.png\n---',
    '# Garden <b>now</b>\n\n> - A **bold** word, [[Home|us]] and [a link](x)\n![[Photo.PNG|300]]![[Other note]]',
    '```js\nhidden()\n```',
  ].join('\n');
  expect(extractNoteMetadata(note)).toEqual({
    title: 'Plan',
    tags: ['a', 'b'],
    coverRef: 'cover.png',
    preview: 'Garden now A bold word, Home|us and a link Other note',
  });
  expect(extractNoteMetadata('---\ntitle: \n---\n```\ncode\n```')).toEqual({});
});

test.each([
  ['60*40*30 cm, 5~10 min, __now__ or ~~never~~, a_b.md', '60*40*30 cm, 5~10 min, now or never, a_b.md'],
  ['**价格：**20~30元，尺寸60\\*40，\\[1\\]', '价格：20~30元，尺寸60*40，[1]'],
])('the preview of %j keeps its numbers', (body, preview) =>
  expect(extractNoteMetadata(body).preview).toBe(preview),
);

// A wiki embed wins even behind a Markdown image. The space in "( x)" keeps the first image from
// matching.
test.each([
  ['![one](one.png "title") ![[two.png|200]]', 'two.png'],
  ['[[note]] ![one]( x) ![two](two.png)', 'two.png'],
])('the cover of %j is %s', (body, cover) => expect(extractNoteMetadata(body).coverRef).toBe(cover));

test('a long preview is cut without halving an emoji', () => {
  // The emoji takes two UTF-16 units, at 109 and 110, so a cut at 110 would halve it.
  expect(extractNoteMetadata(`${'x'.repeat(109)}😀 and more`).preview).toBe(`${'x'.repeat(109)}…`);
  expect(extractNoteMetadata('x'.repeat(110)).preview).toBe('x'.repeat(110));
});

test('the index has its own rules for tags, links and tasks', () => {
  expect(extractTags({ tags: 'a, b' })).toEqual(['a, b']);
  expect(extractTags({ tags: ['a', ' a', ''] })).toEqual(['a']);
  // The ending is compared with its case, so "B.MD" gets another ".md". "[[#here]]" names no note.
  expect(
    extractWikiTargets('[[A#part|alias]] ![[pic.png]] [[/dir\\B.MD]] [[#here]] [[A.md]] [[open'),
  ).toEqual(['A.md', 'pic.png.md', 'dir/B.MD.md']);
  // The single backtick after the 5 opens no code, so B still counts.
  expect(extractWikiTargets('`[[ a ]]` 5` [[B]]\n\n- ```sh\n  [[ -f x ]]\n  ```\n[[C]]')).toEqual([
    'B.md',
    'C.md',
  ]);
  expect(countExternalLinks('https://a.b/c) http://a.b http:// https://a.b/c')).toBe(3);
  expect(countTasks('- [ ] a\n\t- [x] b\n* [ ] c\n-  [ ] d\n- [y] e')).toEqual({ total: 2, done: 1 });
});

// 01:00 UTC is still 20:00 of the day before in New York; 17:00 UTC is already 01:00 of the next
// day in Shanghai.
test.each([
  ['America/New_York', '2024-01-02T01:00:00Z', '2024-01-01'],
  ['Asia/Shanghai', '2024-01-01T17:00:00Z', '2024-01-02'],
])('the index has the day of the person in %s', (place, time, day) => {
  vi.stubEnv('TZ', place);
  expect(toDateString(new Date(time))).toBe(day);
  vi.unstubAllEnvs();
});

test.each(['[', '![', '[[', '![[', '![](', '](', '<', '`', '\n', ' ', '[](', '---\n', '- [', '"![](a "'])(
  'a page that repeats %j causes no slow backtracking',
  (piece) => {
    const page = `[${piece.repeat(50_000)}`;
    const start = cpuTime();
    extractNoteMetadata(page);
    extractWikiTargets(page);
    countTasks(page);
    countWords(page);
    expect(cpuTime() - start).toBeLessThan(1500);
  },
);
