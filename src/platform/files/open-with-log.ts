import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';

import type { Database } from 'better-sqlite3';

import { codeOf } from '../../shared/values';

/**
 * Opens an SQLite database with a write-ahead log (WAL), so that reading and writing do not wait for each other. That needs
 * shared memory, which network drives and shared folders of virtual machines lack: there it is opened without one.
 */
export function openWithLog(path: string, open: (path: string) => Database): Database {
  const db = open(path);
  try {
    const hasLog = db.pragma('journal_mode', { simple: true }) === 'wal';
    // Tried with another file: a database that is in use here would break for all who have opened it.
    // Its name is unique, because threads may open a new database at once.
    if (hasLog || canHaveLog(`${path}-probe-${randomUUID()}`, open)) beginLog(db);
    return db;
  } catch (error) {
    db.close();
    if (!isWithoutSharedMemory(error)) throw error;
    return openAndEndLog(path, open);
  }
}

function beginLog(db: Database): void {
  db.pragma('journal_mode = WAL');
  db.prepare('SELECT 1 FROM sqlite_master').get(); // only the first query needs the memory
}

function canHaveLog(path: string, open: (path: string) => Database): boolean {
  const db = open(path);
  try {
    beginLog(db);
    return true;
  } catch (error) {
    if (isWithoutSharedMemory(error)) return false;
    throw error;
  } finally {
    db.close();
    for (const end of ['', '-wal', '-shm']) rmSync(path + end, { force: true });
  }
}

/** The database has a log from another drive. Without shared memory, only its sole user can read that. */
function openAndEndLog(path: string, open: (path: string) => Database): Database {
  const db = open(path);
  try {
    db.pragma('locking_mode = EXCLUSIVE');
    db.pragma('journal_mode = DELETE');
    db.pragma('locking_mode = NORMAL');
    db.prepare('SELECT 1 FROM sqlite_master').get(); // only the next query releases the lock
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

const isWithoutSharedMemory = (error: unknown): boolean =>
  /^SQLITE_IOERR_SHM(?:MAP|OPEN|LOCK)$/.test(codeOf(error));
