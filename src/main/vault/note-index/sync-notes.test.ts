/*
 * Runs `syncNotes` on small vaults with a database file and checks the report and the rows it
 * leaves. `readNote` is a spy that calls the real function until a test replaces it. This works
 * only up to 500 changed notes, because a longer list is read in a worker with modules of its own.
 */
import { renameSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { openNoteDatabase } from './database';
import { createNoteWriter } from './note-writer';
import { readNote } from './read-note';
import { syncNotes } from './sync-notes';

vi.mock('./read-note', { spy: true });

test('notes that cannot be read are reported and do not affect the others', async () => {
  // The imported `readNote` is the spy itself, so calling that one below would recurse without
  // end.
  const { readNote: really } = await vi.importActual<typeof import('./read-note')>('./read-note');
  vi.mocked(readNote).mockImplementation((file, path, stats) => {
    if (path.startsWith('bad')) throw new Error('EIO: i/o error, read');
    return really(file, path, stats);
  });
  // One more than the three failures that a report lists, so that the count (4) and the list (3)
  // differ.
  const bad = ['bad 1.md', 'bad 2.md', 'bad 3.md', 'bad 4.md'];
  const vault = makeVault(Object.fromEntries(['a.md', ...bad, 'c.md'].map((path) => [path, ''])));
  const db = openNoteDatabase(join(vault, 'index.db'));

  const report = await syncNotes(db, createNoteWriter(db), vault, {
    signal: new AbortController().signal,
    changedMeanwhile: new Set(),
  });

  expect(report).toEqual({
    failureCount: 4,
    failures: expect.arrayContaining([
      { path: expect.stringMatching(/^bad/), message: 'EIO: i/o error, read' },
    ]),
  });
  expect(report.failures).toHaveLength(3);
  expect(db.prepare('SELECT path FROM notes ORDER BY path').pluck().all()).toEqual(['a.md', 'c.md']);
  db.close();
});

test('a note is found that was renamed after another computer had the vault, whose texts are not indexed again', async () => {
  const vault = makeVault({ 'a.md': 'text', 'b.md': 'text' });
  const db = openNoteDatabase(join(vault, 'index.db'));
  const writer = createNoteWriter(db);
  const sync = () =>
    syncNotes(db, writer, vault, { signal: new AbortController().signal, changedMeanwhile: new Set() });
  await sync();
  // There each note is another file.
  db.exec(`
    INSERT INTO files_gone SELECT file_id, path, created_at, 0 FROM notes;
    UPDATE notes SET file_id = 'there/' || path; UPDATE notes_fts SET content = 'kept';
  `);
  renameSync(join(vault, 'a.md'), join(vault, 'c.md'));
  // No `file_id` matches the disk now, so b.md is read again, but its time and size still match
  // and `keepsText` leaves 'kept' in place. c.md has no row yet, so its text is written.
  await sync();
  expect(writer.findMoved('a.md')).toBe('c.md');
  const texts = db.prepare('SELECT path, content FROM notes_fts ORDER BY path').raw().all();
  expect(texts).toEqual([
    ['b.md', 'kept'],
    ['c.md', 'text'],
  ]);
  db.close();
});
