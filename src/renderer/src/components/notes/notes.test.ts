/*
 * Checks the plain functions behind the notes view: listing, sorting and naming notes, wording
 * times, reading covers and folding folders. Nothing is rendered. The tests of title sorting and
 * folding carry one sorter or one fold state from step to step, so their steps must stay in order.
 */
import { expect, test } from 'vitest';

import { assembleNoteTree, nameOf } from '../../../../shared/note-tree';
import type { NoteTreeNode } from '../../../../shared/types/notes';
import { folderRows, toggleFolder } from './folder-rows';
import { createTitleSorter, displayedPreview, displayedTitle, notesOf, sortByTime } from './list-notes';
import { formatTimeAgo } from './relative-time';
import { resolveCover } from './resolve-cover';

const note = (path: string, values: Partial<NoteTreeNode> = {}): NoteTreeNode => ({
  name: nameOf(path),
  path,
  type: 'note',
  ...values,
});
const pathsOf = (notes: NoteTreeNode[]) => notes.map(({ path }) => path);

test('a folder lists its own notes or all below it; without a folder all notes are listed', () => {
  const tree = assembleNoteTree([note('a.md'), note('f/b.md'), note('f/g/c.md'), note('f/g/d.md')]);
  // Without a folder the false has no effect. Subfolders come before notes in the tree, hence a.md
  // at the end.
  expect(pathsOf(notesOf(tree, null, false))).toEqual(['f/g/c.md', 'f/g/d.md', 'f/b.md', 'a.md']);
  expect(pathsOf(notesOf(tree, 'f', true))).toEqual(['f/g/c.md', 'f/g/d.md', 'f/b.md']);
  expect(pathsOf(notesOf(tree, 'f', false))).toEqual(['f/b.md']);
  expect(notesOf(tree, 'gone', true)).toEqual([]);
});

test('titles are sorted by number, without case, also after one has changed', () => {
  // One sorter serves both calls, since the order it remembers is what the second call starts
  // from.
  const sort = createTitleSorter('en');
  const notes = [
    note('Note 10.md'),
    note('1.md', { title: 'Zoo: a visit' }),
    note('apple.md'),
    note('Note 2.md'),
    note('2.md', { title: "Bees: it's summer" }),
  ];
  // Numbers compare by value, so 2 precedes 10, and 1.md is placed by its title "Zoo", not by its
  // name.
  expect(pathsOf(sort(notes))).toEqual(['apple.md', '2.md', 'Note 2.md', 'Note 10.md', '1.md']);
  // The new note has no remembered place and starts behind the other five; comparing titles then
  // puts Orchard and Pear between Note 10 and Zoo.
  const changed = [
    note('new.md', { title: 'Orchard' }),
    ...notes.with(2, note('apple.md', { title: 'Pear' })),
  ];
  expect(pathsOf(sort(changed))).toEqual(['2.md', 'Note 2.md', 'Note 10.md', 'new.md', 'apple.md', '1.md']);
});

// The 16 hex digits are cut from names in the memory folder; elsewhere they stay.
test.each([
  ['🧠 Memory/book/Lin-likes-tea-c11ed55e52652992.md', 'Lin-likes-tea'],
  ['Commits/fix-c11ed55e52652992.md', 'fix-c11ed55e52652992'],
])('%s is called %s', (path, title) => expect(displayedTitle(note(path))).toBe(title));

test('the last change comes first, and notes without a time last', () => {
  expect(pathsOf(sortByTime([note('a'), note('b', { mtime: 1 }), note('c', { mtime: 2 })]))).toEqual([
    'c',
    'b',
    'a',
  ]);
});

// The title is cut when a space or the end follows it, so "Teapots" stays whole. A table loses its
// bars first, then the title.
test.each([
  ['Tea Assam has malt.', 'Assam has malt.'],
  ['Teapots are round.', 'Teapots are round.'],
  ['Tea | Kind | Cups | |:---|---:| | Assam | 2 |', 'Kind Cups Assam 2'],
  ['Tea', ''],
  [undefined, ''],
])('below the title "Tea" the preview %j reads %j', (preview, displayed) =>
  expect(displayedPreview(note('Tea.md', { preview }))).toBe(displayed),
);

const [MINUTE, HOUR, DAY] = [60_000, 3_600_000, 86_400_000];

// A time in the future counts as just now, and parts are rounded down: one second short of an hour
// is 59m.
test.each([
  [-HOUR, 'just now', '刚刚'],
  [59_000, 'just now', '刚刚'],
  [MINUTE, '1m ago', '1 分钟前'],
  [HOUR - 1000, '59m ago', '59 分钟前'],
  [HOUR, '1h ago', '1 小时前'],
  [DAY - 1000, '23h ago', '23 小时前'],
  [DAY, '1d ago', '1 天前'],
  [30 * DAY - 1000, '29d ago', '29 天前'],
])('a change %i ms ago is shown as %s', (age, en, zh) => {
  const now = Date.now();
  const showIn = (language: 'en' | 'zh') => formatTimeAgo(now - age, language, now);
  expect([showIn('en'), showIn('zh')]).toEqual([en, zh]);
});

test('an old change is shown as a date, and none as nothing', () => {
  // Built in local time because the date is formatted in local time, too; a UTC midnight would
  // show as 1 January in some zones.
  const time = new Date(2020, 0, 2).getTime();
  const now = Date.now();
  expect([formatTimeAgo(time, 'en', now), formatTimeAgo(time, 'zh', now)]).toEqual(['1/2/2020', '2020/1/2']);
  expect(formatTimeAgo(0, 'en', now)).toBe('');
});

test.each([
  ['![[cover.png|300]]', 'local', 'cover.png'],
  ['[[my cover.png]]', 'local', 'my cover.png'],
  ['[[|300]]', 'none', ''],
  ['![A tree](https://example.org/tree.png "Tree")', 'https', 'https://example.org/tree.png'],
  ['http://example.org/tree.png', 'none', ''],
  ['assets/tree.png', 'local', 'assets/tree.png'],
  [undefined, 'none', ''],
])('the cover %j is %s %j', (coverRef, kind, target) => {
  expect(resolveCover(coverRef)).toEqual({ kind, target });
});

test('folders are open at the top level only, until they are toggled', () => {
  const tree = assembleNoteTree([note('a/b/c/n.md'), note('z/n.md')]);
  // The cast widens both to read-only sets, the type that toggleFolder returns.
  let folded = { opened: new Set<string>(), closed: new Set<string>() } as Parameters<typeof toggleFolder>[0];
  const shown = () => folderRows(tree, folded).map(({ folder }) => folder.path);
  const toggle = (path: string) => {
    const row = folderRows(tree, folded).find(({ folder }) => folder.path === path);
    if (row) folded = toggleFolder(folded, row);
    return shown();
  };
  expect(shown()).toEqual(['a', 'a/b', 'z']);
  expect(toggle('a/b')).toEqual(['a', 'a/b', 'a/b/c', 'z']);
  // a/b stays in opened while it is hidden, so it is open again as soon as a is.
  expect(toggle('a')).toEqual(['a', 'z']);
  expect(toggle('a')).toEqual(['a', 'a/b', 'a/b/c', 'z']);
  expect(toggle('a/b')).toEqual(['a', 'a/b', 'z']);
});
