/*
 * Checks on real files that the index follows a note through renames, replacements and copies.
 * Most tests change files on disk first and then report the changes with write and remove, in the
 * order under test, because the writer never looks at the disk itself. The results are read from
 * the notes table or asked of findMoved, which follows the recorded moves from path to path.
 */
import { copyFileSync, existsSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { makeVault, putFiles } from '../../../../tests/support/make-vault';
import { openNoteDatabase } from './database';
import { createNoteWriter } from './note-writer';
import { readNote } from './read-note';

/** The index hears of each change when the test tells it. */
function openVault(files: Record<string, string>) {
  const vault = makeVault(files);
  const file = (path: string) => join(vault, path);
  const db = openNoteDatabase(file('index.db'));
  onTestFinished(() => void db.close());
  const writer = createNoteWriter(db);
  const write = (...paths: string[]) =>
    writer.write(paths.map((path) => readNote(file(path), path, statSync(file(path)))));
  write(...Object.keys(files));
  return {
    db,
    writer,
    write,
    file,
    put: (path: string, text: string) => putFiles(vault, { [path]: text }),
    move: (from: string, to: string) => renameSync(file(from), file(to)),
  };
}

test('a note keeps its creation date when its file is replaced, moved or renamed', () => {
  const { db, writer, write, file, put, move } = openVault({ 'Inbox/plan.md': 'Plan', 'Projects/a.md': 'A' });
  const dates = () =>
    db.prepare("SELECT path, created_at FROM notes WHERE path <> 'Projects/a.md'").raw().all();
  const old = new Date(2020, 0, 1, 12);
  const today = dates()[0];
  utimesSync(file('Inbox/plan.md'), old, old);
  write('Inbox/plan.md');
  // The path stays but the file behind it changes. The upsert keeps the smaller of both dates, so
  // 2020 wins over the date of the new file.
  put('new.tmp', 'Plan for May');
  move('new.tmp', 'Inbox/plan.md'); // as most editors save
  write('Inbox/plan.md');
  expect(dates()).toEqual([['Inbox/plan.md', '2020-01-01']]);

  move('Inbox/plan.md', 'Projects/The plan.md');
  // With no row left for this file, files_gone keeps its date until the next write recognises the
  // file by its id.
  writer.remove(['Inbox/plan.md']);
  write('Projects/The plan.md');
  expect(dates()).toEqual([['Projects/The plan.md', '2020-01-01']]);

  // Here both rows have the same file id for a moment, and remove hands the older date on to the
  // new path.
  move('Projects/The plan.md', 'Projects/plan.md');
  write('Projects/plan.md'); // the removal is reported last
  writer.remove(['Projects/The plan.md']);
  expect(dates()).toEqual([['Projects/plan.md', '2020-01-01']]);

  copyFileSync(file('Projects/plan.md'), file('Inbox/plan.md'));
  write('Inbox/plan.md');
  expect(dates()).toContainEqual(today);
});

test.each([
  ['first', ['Plan old.md', 'Plan.md', 'Draft.md']],
  ['last', ['Plan.md', 'Draft.md', 'Plan old.md']],
])('a note is not taken for the one whose name it gets, when that is noticed %s', (_, order) => {
  const { writer, write, file, move } = openVault({ 'Plan.md': 'Sow beans', 'Draft.md': 'Sow beans' });
  move('Plan.md', 'Plan old.md');
  move('Draft.md', 'Plan.md');
  // In the second order, the move from Draft.md to Plan.md gets number 1 and the one from Plan.md
  // to Plan old.md number 2, but with 0 in left_after. The search for Draft.md goes on from
  // Plan.md with number 1, and as 0 is less than 1, it stops there.
  for (const path of order) {
    if (existsSync(file(path))) write(path);
    else writer.remove([path]);
  }
  expect(['Plan.md', 'Draft.md'].map((path) => writer.findMoved(path, 0))).toEqual([
    'Plan old.md',
    'Plan.md',
  ]);
});

test('a note is found after each of its moves, also by the next start, and when it was changed in between', () => {
  const { db, writer, write, put, move } = openVault({ 'Trip.md': 'To Rome', 'City.md': 'Rome' });
  move('Trip.md', 'Rome.md');
  writer.remove(['Trip.md']); // the program ends before the new place is reported
  // A second writer on the same database remembers nothing, so what it finds must come from the
  // tables.
  const next = createNoteWriter(db);
  write('Rome.md');
  put('Trip.md', 'To Oslo'); // another note under the old name
  write('Trip.md');
  put('Rome.md', 'By train');
  move('Rome.md', 'Rome in May.md');
  write('Rome in May.md');
  next.remove(['Rome.md']);
  const found = ['Trip.md', 'Rome.md', 'City.md'].map((path) => next.findMoved(path));
  expect(found).toEqual(['Rome in May.md', 'Rome in May.md', undefined]);
  // By then the Oslo note lies under the old name, and that one has not moved.
  expect(next.findMoved('Trip.md', Date.now() + 1)).toBeUndefined();
});

test('a deleted note is not taken for its copy, nor for a new one that gets its inode', () => {
  const { writer, write, file, put } = openVault({ 'Plan.md': 'Sow beans', 'Idea.md': 'Sow beans' });
  copyFileSync(file('Plan.md'), file('Kept.md'));
  const { ino } = statSync(file('Plan.md'));
  rmSync(file('Plan.md'));
  put('Next.md', 'Sow beans');
  writer.remove(['Plan.md']);
  write('Kept.md');
  // Only the inode is forced, because a file system may or may not reuse it. The other stats are
  // those of Next.md and must tell the two files apart.
  writer.write([readNote(file('Next.md'), 'Next.md', Object.assign(statSync(file('Next.md')), { ino }))]);
  expect(writer.findMoved('Plan.md')).toBeUndefined();
});

test.each([
  ['but not on a memory stick, which numbers all of them anew each time', 1_798_992_987_450, undefined],
  ['also when its creation time was set back to a whole second, as on a Mac', 1_798_992_987_450.5, 'b.md'],
])('a file is known by its number, %s', (_, ctimeMs, found) => {
  const { writer, file } = openVault({});
  const birthtimeMs = 1_798_992_987_000;
  const mount = (firstNumber: number, paths: string[]) =>
    writer.write(
      paths.map((path, index) => {
        const stats = { ino: firstNumber + index, birthtimeMs, ctimeMs };
        return readNote(file(path), path, Object.assign(statSync(file(path)), stats));
      }),
    );
  putFiles(file(''), { 'a.md': 'A', 'b.md': 'B', 'c.md': 'C' });
  mount(1004, ['a.md', 'b.md', 'c.md']);
  // Now a.md has 1005 and b.md has 1006, the number that c.md had before. Where the number counts,
  // c.md therefore seems to have moved to b.md.
  mount(1005, ['a.md', 'b.md']);
  writer.remove(['c.md']);
  expect(writer.findMoved('c.md')).toBe(found);
});

test('of a huge note the index keeps name, dates and the beginning', () => {
  const vault = makeVault({ 'log.md': `---\ntags: [log]\n---\nstart ${'x'.repeat(11_000_000)} end` });
  const { row, tags, text } = readNote(join(vault, 'log.md'), 'log.md', statSync(join(vault, 'log.md')));
  // The size covers the whole file: 26 characters before the filler, 11,000,000 in it and 4 after
  // it. The text starts behind the front matter and is cut.
  expect([row.name, row.file_size, tags]).toEqual(['log', 11_000_030, ['log']]);
  expect([text.slice(0, 5), text.length < 1_000_001]).toEqual(['start', true]);
});
