/*
 * Checks that a first sync cut off by SIGKILL leaves a usable index, and that a later sync adds
 * only what is lacking. The index worker runs in a separate process, which can be killed without
 * ending the test. The test watches the database from outside, kills two such processes, then
 * completes the sync itself.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import Database from 'better-sqlite3';
import { expect, test, vi } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { scriptUrl } from './index-worker?worker-file';
import { VaultIndexer } from './vault-indexer';

const NOTES = 4000;
const INDEXER = `
  const [script, vaultPath, dbPath] = process.argv.slice(1);
  const thread = new (require('node:worker_threads').Worker)(script, { workerData: { vaultPath, dbPath } });
  ['open', 'sync'].forEach((name, id) => thread.postMessage({ id, name, args: [] }));`;

test('after a kill during the first sync, the next start continues where it stopped', async () => {
  const notes = Array.from({ length: NOTES }, (_, n) => [
    `${n % 7}/${n}.md`,
    `#tag [[${n + 1}]] ${'word '.repeat(99)}`,
  ]);
  const vault = makeVault(Object.fromEntries(notes));
  const dbPath = join(vault, '.marigrove', 'analytics.db');
  let finished = 0;

  for (let round = 0; round < 2; round++) {
    const program = spawn(process.execPath, ['-e', INDEXER, fileURLToPath(scriptUrl), vault, dbPath]);
    // The short interval leaves time to kill before all notes are stored. The second round waits
    // for more notes than the first one left, so it has to make progress of its own.
    await vi.waitFor(() => expect(countNotes(dbPath)).toBeGreaterThan(finished), {
      timeout: 30_000,
      interval: 2,
    });
    program.kill('SIGKILL');
    await once(program, 'close');
    // Counted again after the process has ended, because more notes may have been written between
    // the last poll and the kill.
    finished = countNotes(dbPath);
  }
  expect(finished).toBeLessThan(NOTES); // otherwise the processes were killed too late for this test

  const marked = new Database(dbPath);
  // Marks the notes stored so far: one that the last sync wrote again would lose its -1, and
  // `writtenOnce` would fall below `finished`.
  marked.exec('UPDATE notes SET word_count = -1');
  marked.close();
  const indexer = new VaultIndexer(vault);
  await indexer.initSchema();
  await indexer.fullSync();
  await indexer.close();

  const db = new Database(dbPath);
  const count = (sql: string) => db.prepare(`SELECT COUNT(*) FROM ${sql}`).pluck().get();
  // `texts` counts the search texts that belong to a note, `allTexts` also those without one; both
  // have to be 4000.
  expect({
    notes: count('notes'),
    texts: count('notes_fts f JOIN notes n ON n.rowid = f.rowid AND n.path = f.path'),
    allTexts: count('notes_fts'),
    writtenOnce: count('notes WHERE word_count = -1'),
    check: db.pragma('quick_check', { simple: true }),
  }).toEqual({ notes: NOTES, texts: NOTES, allTexts: NOTES, writtenOnce: finished, check: 'ok' });
  db.close();
});

function countNotes(dbPath: string): number {
  // Polling starts before the worker has created the file, and opening a missing file read-only
  // throws.
  if (!existsSync(dbPath)) return 0;
  const db = new Database(dbPath, { readonly: true });
  try {
    return db.prepare<[], number>('SELECT COUNT(*) FROM notes').pluck().get() ?? 0;
  } catch {
    return 0; // the tables are still being created
  } finally {
    db.close();
  }
}
