import { hash } from 'node:crypto';
import { closeSync, mkdirSync, openSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';

import Database from 'better-sqlite3';

import { flushFolderSync, isSettled, readPlainFileSync } from '../../platform/files';
import { fullPathOf } from './guarded-files';
import { openLargeFiles } from './large-files';
import { kindOf } from './rules';

/** What is known of a file since the last look. */
export interface KnownFile {
  /** Identifies the content: a file that was moved or copied has the same one. */
  hash: string;
  /** The `fileState` and the time of the last change of any kind. */
  state: string;
  mode: number;
  /** Otherwise it may have changed once more without another time, and is read again. */
  isSettled: boolean;
}

const LARGE = 'large:';
/** SQLite cannot store a longer text. */
const MAX_TEXT_BYTES = 500_000_000;
/** Of the other files: a vault may hold gigabytes of pictures and exports. */
const MAX_SMALL_BYTES = 64_000;
/** What is larger than this is not kept. */
const MAX_KEPT_BYTES = 50_000_000;

function isText(path: string, size: number): boolean {
  const isOwn = ['record', 'conversation'].includes(kindOf(path));
  return size <= (isOwn || path.endsWith('.md') ? MAX_TEXT_BYTES : MAX_SMALL_BYTES);
}

const statOf = (path: string) => statSync(path, { throwIfNoEntry: false, bigint: true });
type Stats = NonNullable<ReturnType<typeof statOf>>;
const stateIn = ({ ino, size, mtimeNs, ctimeNs }: Stats): string => `${ino}:${size}:${mtimeNs}:${ctimeNs}`;

export function stateOf(path: string): string | undefined {
  const stats = statOf(path);
  return stats && stateIn(stats);
}

export const sizeOf = ({ state }: KnownFile): number => Number(state.split(':')[1]);

/** What all guarded files hold. After a kill it is still there. */
export function openStore(vault: string, folder: string) {
  const largeFolder = join(folder, 'files');
  mkdirSync(largeFolder, { recursive: true, mode: 0o700 });
  const large = openLargeFiles(largeFolder);
  const file = join(folder, 'snapshot.db');
  closeSync(openSync(file, 'a', 0o600)); // SQLite gives its journal the same permissions
  const db = new Database(file);
  db.exec(`CREATE TABLE IF NOT EXISTS files (
    path TEXT, hash TEXT, state TEXT, mode INTEGER, text BLOB, PRIMARY KEY (path, hash)
  )`);
  for (const parent of [folder, dirname(folder), dirname(dirname(folder))]) flushFolderSync(parent);

  type Row = Omit<KnownFile, 'isSettled'> & { path: string };
  const rows = db.prepare<[], Row>('SELECT path, hash, state, mode FROM files');
  const getText = db
    .prepare<[string, string], Buffer | null>('SELECT text FROM files WHERE path = ? AND hash = ?')
    .pluck();
  const putFile = db.prepare('INSERT OR REPLACE INTO files VALUES (?, ?, ?, ?, ?)');
  const dropFile = db.prepare('DELETE FROM files WHERE path = ? AND hash = ?');

  /** Takes in the text that a file has, or had a moment ago. */
  function put(path: string, text: Uint8Array, known: Omit<KnownFile, 'hash'>): KnownFile {
    const file = { ...known, hash: hash('sha256', text, 'base64') };
    putFile.run(path, file.hash, file.state, file.mode, text);
    return file;
  }

  return {
    files: new Map(rows.all().map(({ path, ...known }) => [path, { ...known, isSettled: false }])),
    isText,
    put,
    /** Takes in a file as it is now. Undefined when it is gone. */
    take(path: string): KnownFile | undefined {
      const fullPath = fullPathOf(vault, path);
      const stats = statOf(fullPath);
      if (!stats?.isFile()) return undefined;
      const size = Number(stats.size);
      const known = {
        state: stateIn(stats),
        mode: Number(stats.mode) & 0o777,
        isSettled: [stats.mtimeMs, stats.ctimeMs].every((time) => isSettled(Number(time))),
      };
      if (isText(path, size)) return put(path, readPlainFileSync(fullPath), known);
      const content = known.state.slice(0, known.state.lastIndexOf(':'));
      if (size <= MAX_KEPT_BYTES) large.keep(fullPath, content);
      const file = { ...known, hash: LARGE + content, state: stateOf(fullPath) ?? '' }; // a hard link changes it
      putFile.run(path, file.hash, file.state, file.mode, null);
      return file;
    },
    /** The content, or the path of a file that holds it; undefined when nothing does. */
    read: (path: string, { hash }: KnownFile): Buffer | string | undefined =>
      hash.startsWith(LARGE) ? large.find(hash.slice(LARGE.length)) : (getText.get(path, hash) ?? undefined),
    drop: (path: string, { hash }: KnownFile): void => void dropFile.run(path, hash),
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
    /** Frees the room of large files that nobody needs any more. */
    tidy(files: Iterable<KnownFile>): void {
      const needed = [...files].filter((file) => file.hash.startsWith(LARGE));
      large.keepOnly(new Set(needed.map((file) => file.hash.slice(LARGE.length))));
    },
    close: (): void => void db.close(),
  };
}

export type SnapshotStore = ReturnType<typeof openStore>;
