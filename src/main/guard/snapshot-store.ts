import { hash } from 'node:crypto';
import { closeSync, mkdirSync, openSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';

import Database from 'better-sqlite3';

import { flushFolderSync, isSettled, readPlainFileSync } from '../../platform/files';
import { tryTo } from '../../shared/values';
import { fullPathOf } from './guarded-files';
import { openLargeFiles } from './large-files';
import { kindOf } from './rules';

/** What is known of a file since the last look. */
export interface KnownFile {
  /** Identifies the content: a file that was moved or copied has the same one. */
  hash: string;
  /** The `fileState`, and after a colon the time of the last change of any kind. */
  state: string;
  mode: number;
  /** Otherwise it may have changed once more without another time, and is read again. */
  isSettled: boolean;
}

const statOf = (path: string) => statSync(path, { throwIfNoEntry: false, bigint: true });
const stateIn = ({ ino, size, mtimeNs, ctimeNs }: NonNullable<ReturnType<typeof statOf>>): string =>
  `${ino}:${size}:${mtimeNs}:${ctimeNs}`;

export function stateOf(path: string): string | undefined {
  const stats = tryTo(() => statOf(path));
  return stats && stateIn(stats);
}

export const sizeOf = ({ state }: KnownFile): number => Number(state.split(':')[1]);

const LARGE = 'large:';
/** Whether the content is kept beside the snapshot. */
export const isLarge = ({ hash }: KnownFile): boolean => hash.startsWith(LARGE);

/** SQLite cannot store a longer text. */
const MAX_TEXT_BYTES = 500_000_000;
/** Of the files that are neither notes nor the program's: a vault may hold gigabytes of pictures and exports. */
const MAX_SMALL_BYTES = 64_000;

export function isText(path: string, size: number): boolean {
  const isOwn = ['record', 'conversation'].includes(kindOf(path));
  return size <= (isOwn || path.endsWith('.md') ? MAX_TEXT_BYTES : MAX_SMALL_BYTES);
}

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

  const rows = db.prepare<[], KnownFile & { path: string }>('SELECT path, hash, state, mode FROM files');
  const getText = db
    .prepare<[string, string], Buffer | null>('SELECT text FROM files WHERE path = ? AND hash = ?')
    .pluck();
  const putFile = db.prepare('INSERT OR REPLACE INTO files VALUES (?, ?, ?, ?, ?)');
  const copyFile = db.prepare(
    'INSERT OR REPLACE INTO files SELECT ?, hash, state, mode, text FROM files WHERE path = ? AND hash = ?',
  );
  const dropOthers = db.prepare('DELETE FROM files WHERE path = ? AND hash <> ?');

  let files = new Map(rows.all().map(({ path, ...known }) => [path, { ...known, isSettled: false }]));
  let former: ReadonlyMap<string, KnownFile> = files;
  const changed = new Set<string>();

  function set(path: string, file: KnownFile): void {
    files.set(path, file);
    changed.add(path);
  }

  function putText(path: string, text: Uint8Array, known: Omit<KnownFile, 'hash'>): void {
    const file = { ...known, hash: hash('sha256', text, 'base64') };
    putFile.run(path, file.hash, file.state, file.mode, text);
    set(path, file);
  }

  /** The content, or the path of a file that holds it; undefined when nothing does. */
  const read = (path: string, file: KnownFile): Buffer | string | undefined =>
    isLarge(file) ? large.find(file.hash.slice(LARGE.length)) : (getText.get(path, file.hash) ?? undefined);

  return {
    vault,
    fullPathOf: (path: string): string => fullPathOf(vault, path),
    /** The files as they are. */
    get files(): ReadonlyMap<string, KnownFile> {
      return files;
    },
    /** The files as they were before the change under way. What they held can still be read. */
    get former(): ReadonlyMap<string, KnownFile> {
      return former;
    },
    read,
    readWhole(path: string, file: KnownFile): Buffer | undefined {
      const content = read(path, file);
      return typeof content === 'string' ? readFileSync(content) : content;
    },

    /** For the functions that follow: all changes or none. */
    async change<Result>(work: () => Promise<Result>): Promise<Result> {
      former = files;
      files = new Map(former);
      changed.clear();
      db.exec('BEGIN');
      let result: Result;
      try {
        result = await work();
        for (const path of changed) dropOthers.run(path, files.get(path)?.hash ?? '');
        db.exec('COMMIT');
      } catch (error) {
        files = new Map(former);
        if (db.inTransaction) db.exec('ROLLBACK');
        throw error;
      }
      large.keepOnly([...files.values()].filter(isLarge).map((file) => file.hash.slice(LARGE.length)));
      return result;
    },
    /** Takes in a file as it is now. Returns whether it is there, and throws when nobody may read it. */
    take(path: string): boolean {
      const fullPath = fullPathOf(vault, path);
      const stats = statOf(fullPath);
      if (!stats?.isFile()) return false;
      const known = {
        state: stateIn(stats),
        mode: Number(stats.mode) & 0o777,
        isSettled: [stats.mtimeMs, stats.ctimeMs].every((time) => isSettled(Number(time))),
      };
      if (isText(path, Number(stats.size))) {
        putText(path, readPlainFileSync(fullPath), known);
        return true;
      }
      const hash = LARGE + large.keep(fullPath, known.state);
      const state = stateOf(fullPath); // a hard link changes it
      if (!state) return false;
      const file = { ...known, hash, state };
      putFile.run(path, file.hash, file.state, file.mode, null);
      set(path, file);
      return true;
    },
    putText,
    /** For a file that has got what this one held. It may be gone a moment later. */
    putSame(path: string, source: string, file: KnownFile): void {
      copyFile.run(path, source, file.hash);
      set(path, { ...file, isSettled: false });
    },
    forget(path: string): void {
      files.delete(path);
      changed.add(path);
    },
    close: (): void => void db.close(),
  };
}

export type SnapshotStore = ReturnType<typeof openStore>;
