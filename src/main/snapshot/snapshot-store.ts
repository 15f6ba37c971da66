import { closeSync, mkdirSync, openSync, readdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';

import Database from 'better-sqlite3';

import { flushFolderSync } from '../../platform/files';
import { COPY, dropLinked, linkedFile, type ReadFile } from './read-files';

/** What is known of a file since the last look. */
export interface KnownFile extends Pick<ReadFile, 'times' | 'mode' | 'hash'> {
  /** It may have changed once more without another time, and is read again. */
  isUnsettled?: boolean;
  /** The `fileState` that the program itself has left. */
  state?: string;
  /** What the program has added to a conversation since. */
  added?: string;
}

const isLink = (hash: string): boolean => hash.startsWith('file-');

/** The content of all guarded files, each once, and which file has which. After a kill it is still there. */
export function openStore(folder: string, links: string) {
  mkdirSync(links, { recursive: true, mode: 0o700 });
  const file = join(folder, 'notes.db');
  closeSync(openSync(file, 'a', 0o600)); // SQLite gives its journal the same permissions
  const db = new Database(file);
  db.exec(`
    CREATE TABLE IF NOT EXISTS texts (hash TEXT PRIMARY KEY, text BLOB NOT NULL);
    CREATE TABLE IF NOT EXISTS notes (path TEXT PRIMARY KEY, hash TEXT NOT NULL, mode INTEGER NOT NULL) WITHOUT ROWID`);
  const columns = db.prepare<[], { name: string }>('PRAGMA table_info(notes)').all();
  if (!columns.some(({ name }) => name === 'time'))
    db.exec('ALTER TABLE notes ADD COLUMN time REAL NOT NULL DEFAULT 0');
  for (const parent of [folder, dirname(folder), dirname(dirname(folder))]) flushFolderSync(parent);

  const rows = db.prepare<[], [string, string, number, number]>('SELECT path, hash, mode, time FROM notes');
  const getText = db.prepare<[string], Uint8Array>('SELECT text FROM texts WHERE hash = ?').pluck();
  const putText = db.prepare('INSERT OR IGNORE INTO texts VALUES (?, ?)');
  const dropText = db.prepare('DELETE FROM texts WHERE hash = ?');
  const putFile = db.prepare('INSERT OR REPLACE INTO notes VALUES (?, ?, ?, ?)');
  const dropFile = db.prepare('DELETE FROM notes WHERE path = ?');

  return {
    readFiles: (): Map<string, KnownFile> =>
      new Map(
        rows
          .raw()
          .all()
          .map(([path, hash, mode, time]) => [path, { hash, mode, times: [time], isUnsettled: true }]),
      ),
    /** The content, or the path of a file that holds it; undefined when somebody has written into the very file. */
    read(hash: string): Uint8Array | string | undefined {
      return isLink(hash) ? linkedFile(links, hash) : getText.get(hash);
    },
    put({ path, hash, mode, text, times }: ReadFile): void {
      if (text) putText.run(hash, text);
      putFile.run(path, hash, mode, times[0] ?? 0);
    },
    dropText(hash: string): void {
      if (isLink(hash)) dropLinked(links, hash);
      else dropText.run(hash);
    },
    dropFile: (path: string): void => void dropFile.run(path),
    /** Frees the room of what no file holds any more. Links and clones are made anew at the next look. */
    tidy(): void {
      db.exec('DELETE FROM texts WHERE hash NOT IN (SELECT hash FROM notes)');
      for (const name of readdirSync(links))
        if (!name.endsWith(COPY)) rmSync(join(links, name), { force: true });
    },
    /** All changes or none. */
    async change<Result>(work: () => Promise<Result>): Promise<Result> {
      db.exec('BEGIN');
      try {
        const result = await work();
        db.exec('COMMIT');
        return result;
      } catch (error) {
        if (db.inTransaction) db.exec('ROLLBACK');
        throw error;
      }
    },
    close: (): void => void db.close(),
  };
}

export type SnapshotStore = ReturnType<typeof openStore>;
