import { statSync } from 'node:fs';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { openNoteDatabase } from './database';
import { createNoteWriter } from './note-writer';
import { readNote } from './read-note';

test('a note keeps its creation date when its file is replaced, moved or renamed', () => {
  const vault = makeVault({ 'plan.md': 'Plan' });
  const db = openNoteDatabase(join(vault, 'index.db'));
  onTestFinished(() => void db.close());
  const writer = createNoteWriter(db);
  const note = (path: string, changes: object) => {
    const read = readNote(join(vault, 'plan.md'), path, statSync(join(vault, 'plan.md')));
    return { ...read, row: { ...read.row, ...changes } };
  };
  const dates = () => db.prepare('SELECT path, created_at FROM notes ORDER BY path').raw().all();

  writer.write([note('Inbox/plan.md', { created_at: '2020-01-01' })]);
  writer.write([note('Inbox/plan.md', { created_at: '2026-05-05', mtime_ms: 7 })]);
  expect(dates()).toEqual([['Inbox/plan.md', '2020-01-01']]);

  writer.remove(['Inbox/plan.md']);
  writer.write([
    note('Projects/The plan.md', { name: 'The plan', mtime_ms: 7 }),
    note('Other/plan.md', { created_at: '2026-05-05' }),
  ]);
  expect(dates()).toEqual([
    ['Other/plan.md', '2026-05-05'],
    ['Projects/The plan.md', '2020-01-01'],
  ]);

  // Renamed and changed at once: the removal is reported last.
  writer.add(note('Projects/plan.md', { created_at: '2026-05-05', mtime_ms: 7 }));
  writer.write([note('Projects/plan.md', { created_at: '2026-05-06', mtime_ms: 8 })]);
  writer.remove(['Projects/The plan.md']);
  expect(dates()).toEqual([
    ['Other/plan.md', '2026-05-05'],
    ['Projects/plan.md', '2020-01-01'],
  ]);
});

test('a note is recognised that was replaced on a later day, and then renamed and written on', () => {
  const vault = makeVault({ 'a.md': `To Rome in May, ${'by train '.repeat(9)}`, 'b.md': 'To Rome' });
  const db = openNoteDatabase(join(vault, 'index.db'));
  onTestFinished(() => void db.close());
  const writer = createNoteWriter(db);
  const note = (file: string, path: string, day: number) => {
    const read = readNote(join(vault, file), path, statSync(join(vault, file)));
    return { ...read, row: { ...read.row, created_at: `2026-05-0${day}`, mtime_ms: day, file_size: day } };
  };
  writer.write([note('a.md', 'Trip.md', 1), note('b.md', 'Short.md', 1)]);
  writer.write([note('a.md', 'Trip.md', 2)]);
  writer.remove(['Trip.md', 'Short.md']);
  writer.write([note('a.md', 'Rome.md', 3), note('b.md', 'Other.md', 3)]);
  expect(['Trip.md', 'Short.md'].map((path) => writer.findMoved(path))).toEqual(['Rome.md', undefined]);
});

test('a new note is found that was renamed twice, also when another one has its first name', () => {
  const vault = makeVault({ 'a.md': 'Plan', 'b.md': 'Other idea' });
  const db = openNoteDatabase(join(vault, 'index.db'));
  onTestFinished(() => void db.close());
  const writer = createNoteWriter(db);
  const note = (file: string, path: string) => readNote(join(vault, file), path, statSync(join(vault, file)));
  for (const first of ['Trip.md', 'Tour.md']) {
    writer.add(note('a.md', first));
    writer.remove([first]);
    writer.write([note('a.md', 'Rome.md')]); // by a sync of all notes
    if (first === 'Tour.md') writer.write([note('b.md', first)]);
    writer.remove(['Rome.md']);
    writer.write([note('a.md', `${first} in May.md`)]);
    expect(writer.findMoved(first, 0)).toBe(`${first} in May.md`);
    writer.remove([`${first} in May.md`]);
  }
});

test('the way of a note is known that was renamed, written on and moved, also to the next start', () => {
  const vault = makeVault({ 'a.md': 'Plan', 'b.md': 'Idea', 'c.md': 'Plan for Rome' });
  const db = openNoteDatabase(join(vault, 'index.db'));
  onTestFinished(() => void db.close());
  const note = (file: string, path: string, changes = {}) => {
    const read = readNote(join(vault, file), path, statSync(join(vault, file)));
    return { ...read, row: { ...read.row, mtime_ms: 1, ...changes } };
  };
  const writer = createNoteWriter(db);
  writer.write([note('a.md', 'Trip.md'), note('b.md', 'Old/1.md'), note('b.md', 'Old/2.md')]);
  writer.add(note('a.md', 'Rome.md'));
  writer.remove(['Trip.md']);
  writer.write([note('b.md', 'Trip.md')]); // another note under the old name
  writer.remove(['Old/1.md', 'Old/2.md', 'Rome.md']);
  writer.write([note('b.md', 'New/2.md'), note('b.md', 'New/1.md')]);
  writer.write([note('a.md', 'Travels/Rome in May.md', { mtime_ms: 2, file_size: 99 })]);
  writer.write([note('c.md', 'Travels/Other.md', { mtime_ms: 3 })]);

  writer.write([note('b.md', 'Travels/Other.md', { mtime_ms: 4 }), note('c.md', 'City.md', { mtime_ms: 3 })]);

  const next = createNoteWriter(db);
  const found = ['Trip.md', 'Rome.md', 'Old/1.md', 'Old/2.md', 'New/1.md'].map((path) =>
    next.findMoved(path),
  );
  expect(found).toEqual([
    'Travels/Rome in May.md',
    'Travels/Rome in May.md',
    'New/1.md',
    'New/2.md',
    undefined,
  ]);
  expect(next.findMoved('Travels/Other.md')).toBe('City.md'); // also when another note has its name at once
  expect(next.findMoved('Trip.md', 0)).toBe('Travels/Rome in May.md');
  expect(next.findMoved('Trip.md', Date.now() + 1)).toBeUndefined();

  next.remove(['City.md']); // the program ends before the new place is reported
  const last = createNoteWriter(db);
  last.write([note('c.md', 'Rome.md', { mtime_ms: 3 })]);
  expect(last.findMoved('City.md')).toBe('Rome.md');
});

test('of a huge note the index keeps name, dates and the beginning', () => {
  const vault = makeVault({ 'log.md': `---\ntags: [log]\n---\nstart ${'x'.repeat(11_000_000)} end` });
  const { row, tags, text } = readNote(join(vault, 'log.md'), 'log.md', statSync(join(vault, 'log.md')));
  expect([row.name, row.file_size, tags]).toEqual(['log', 11_000_030, ['log']]);
  expect([text.slice(0, 5), text.length < 1_000_001]).toEqual(['start', true]);
});
