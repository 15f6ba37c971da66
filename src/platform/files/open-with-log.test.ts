/*
 * Takes one database file through three openings in a fixed order: on a normal drive, twice on a
 * simulated drive without shared memory, and on the normal drive again. Each stage depends on the
 * journal mode that the previous one stored in the file.
 */
import { mkdtempSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import Database from 'better-sqlite3';
import { expect, test } from 'vitest';

import { openWithLog } from './open-with-log';

const open = (path: string) => new Database(path);

/** Fails as SQLite does on a network drive: at the first query of a database with a log that others may use, too. */
class OnNetworkDrive extends Database {
  override prepare(sql: string): never {
    const [mode, locking] = ['journal_mode', 'locking_mode'].map((name) =>
      this.pragma(name, { simple: true }),
    );
    if (mode === 'wal' && locking !== 'exclusive') {
      throw Object.assign(new Error('disk I/O error'), { code: 'SQLITE_IOERR_SHMMAP' });
    }
    return super.prepare(sql) as never;
  }
}
const openOnNetworkDrive = (path: string) => new OnNetworkDrive(path);

test('a database has a log, except on a drive without shared memory', () => {
  const folder = mkdtempSync(join(tmpdir(), 'drive-'));
  const path = join(folder, 'notes.db');
  const modeOf = (db: Database.Database) => db.pragma('journal_mode', { simple: true });

  const local = openWithLog(path, open);
  local.exec("CREATE TABLE notes (name); INSERT INTO notes VALUES ('Tea')");
  expect(modeOf(local)).toBe('wal');
  local.close();

  // The file still says WAL, so the first query throws and openWithLog opens it again to end the
  // log.
  const moved = openWithLog(path, openOnNetworkDrive);
  // Now the mode is "delete", so this goes through the probe file instead. Its query would fail if
  // the first connection still held its exclusive lock.
  const second = openWithLog(path, openOnNetworkDrive); // as the worker of the same database
  const names = [moved, second].map((db) => db.prepare('SELECT name FROM notes').pluck().all());
  expect([names, modeOf(moved)]).toEqual([[['Tea'], ['Tea']], 'delete']);
  for (const db of [moved, second]) db.close();
  // Neither a log nor a probe file may remain.
  expect(readdirSync(folder)).toEqual(['notes.db']);

  const back = openWithLog(path, open);
  expect(modeOf(back)).toBe('wal');
  back.close();
});
