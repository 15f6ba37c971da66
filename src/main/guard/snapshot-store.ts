import { closeSync, mkdirSync, openSync, readdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';

import Database from 'better-sqlite3';

import { flushFolderSync, isSettled } from '../../platform/files';
import { COPY, dropLinked, hashOf, linkedFile, type ReadFile } from './read-files';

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

/** Of a longer text that has only grown, such as a conversation, the snapshot takes what is new. */
const LONG_TEXT = 1_000_000;

/** The content of all guarded files, each once, and which file has which. After a kill it is still there. */
export function openStore(folder: string, links: string) {
  mkdirSync(links, { recursive: true, mode: 0o700 });
  const file = join(folder, 'notes.db');
  closeSync(openSync(file, 'a', 0o600)); // SQLite gives its journal the same permissions
  const db = new Database(file);
  // "base" is the hash of the text that comes before this one.
  db.exec(`BEGIN;
    CREATE TABLE IF NOT EXISTS texts (hash TEXT PRIMARY KEY, text BLOB NOT NULL, base TEXT);
    CREATE TABLE IF NOT EXISTS notes (
      path TEXT PRIMARY KEY, hash TEXT NOT NULL, mode INTEGER NOT NULL, time REAL NOT NULL DEFAULT 0
    ) WITHOUT ROWID;
    COMMIT`);
  addColumn(db, 'notes', 'time REAL NOT NULL DEFAULT 0');
  addColumn(db, 'texts', 'base TEXT');
  db.exec('CREATE INDEX IF NOT EXISTS bases ON texts (base) WHERE base IS NOT NULL');
  for (const parent of [folder, dirname(folder), dirname(dirname(folder))]) flushFolderSync(parent);

  const rows = db.prepare<[], [string, string, number, number]>('SELECT path, hash, mode, time FROM notes');
  const getText = db.prepare<[string], { text: Uint8Array; base: string | null }>(
    'SELECT text, base FROM texts WHERE hash = ?',
  );
  const putText = db.prepare('INSERT OR IGNORE INTO texts (hash, text, base) VALUES (?, ?, ?)');
  const dropText = db.prepare(
    'DELETE FROM texts WHERE hash = ? AND hash NOT IN (SELECT base FROM texts WHERE base IS NOT NULL)',
  );
  const putFile = db.prepare('INSERT OR REPLACE INTO notes VALUES (?, ?, ?, ?)');
  const dropFile = db.prepare('DELETE FROM notes WHERE path = ?');

  const readText = (hash: string): Uint8Array | undefined => {
    const parts: Uint8Array[] = [];
    for (let next: string | null = hash; next !== null;) {
      const part = getText.get(next);
      if (!part) return undefined;
      parts.unshift(part.text);
      next = part.base;
    }
    return parts.length === 1 ? parts[0] : Buffer.concat(parts);
  };

  return {
    readFiles: (): Map<string, KnownFile> =>
      new Map(
        rows
          .raw()
          .all()
          .map(([path, hash, mode, time]) => [path, { hash, mode, times: [time], isUnsettled: true }]),
      ),
    /** The content, or the path of a file that holds it; undefined when somebody has written into the very file. */
    read({ hash, added }: Pick<KnownFile, 'hash' | 'added'>): Uint8Array | string | undefined {
      if (isLink(hash)) return linkedFile(links, hash);
      const text = readText(hash);
      return text && added ? Buffer.concat([text, Buffer.from(added)]) : text;
    },
    put({ path, hash, mode, text, times }: ReadFile, earlier?: KnownFile): void {
      const size = (text && text.length > LONG_TEXT && earlier?.times[2]) || 0;
      const hasGrown =
        text && size > 0 && size < text.length && hashOf(text.subarray(0, size)) === earlier?.hash;
      if (text) putText.run(hash, hasGrown ? text.subarray(size) : text, hasGrown ? earlier?.hash : null);
      putFile.run(path, hash, mode, times[0] ?? 0);
    },
    dropText(hash: string): void {
      if (isLink(hash)) dropLinked(links, hash);
      else dropText.run(hash);
    },
    dropFile: (path: string): void => void dropFile.run(path),
    /** Frees the room of what no file holds any more. Links and clones are made anew at the next look. */
    tidy(): void {
      db.exec(`
        WITH RECURSIVE held (hash) AS (
          SELECT hash FROM notes UNION SELECT base FROM texts JOIN held USING (hash) WHERE base IS NOT NULL
        ) DELETE FROM texts WHERE hash NOT IN held`);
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

export function toKnown({ hash, mode, times }: ReadFile): KnownFile {
  return { hash, mode, times, isUnsettled: !times.slice(0, 2).every(isSettled) };
}

/** A snapshot that a killed program has left may be of an earlier version. */
function addColumn(db: Database.Database, table: string, column: string): void {
  const columns = db.prepare<[], { name: string }>(`PRAGMA table_info(${table})`).all();
  if (!columns.some(({ name }) => column.startsWith(`${name} `)))
    db.exec(`ALTER TABLE ${table} ADD COLUMN ${column}`);
}

export type SnapshotStore = ReturnType<typeof openStore>;
