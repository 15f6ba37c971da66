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

test('of a huge note the index keeps name, dates and the beginning', () => {
  const vault = makeVault({ 'log.md': `---\ntags: [log]\n---\nstart ${'x'.repeat(11_000_000)} end` });
  const { row, tags, body } = readNote(join(vault, 'log.md'), 'log.md', statSync(join(vault, 'log.md')));
  expect([row.name, row.file_size, tags]).toEqual(['log', 11_000_030, ['log']]);
  expect([body.slice(0, 5), body.length < 1_000_001]).toEqual(['start', true]);
});
