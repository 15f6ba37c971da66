import { hash } from 'node:crypto';
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';

import Database from 'better-sqlite3';

import { flushFolderSync, isSettled, readPlainFileSync } from '../../platform/files';
import { fullPathOf } from './guarded-files';
import { fileStateIn, type KnownFile, stateIn, stateOf, statOf } from './known-file';
import { openLargeFiles } from './large-files';
import { kindOf } from './rules';

const LARGE = 'large:';
/** SQLite cannot store a longer text. */
const MAX_TEXT_BYTES = 500_000_000;
/** Of the other files: a vault may hold gigabytes of pictures and exports. */
const MAX_SMALL_BYTES = 64_000;
/** What is larger than this is not kept. */
export const MAX_KEPT_BYTES = 50_000_000;

/** Whether the content stands in the snapshot itself. */
export function isText(path: string, size: number): boolean {
  const isOwn = ['record', 'conversation'].includes(kindOf(path));
  return size <= (isOwn || path.endsWith('.md') ? MAX_TEXT_BYTES : MAX_SMALL_BYTES);
}

type Files = ReadonlyMap<string, KnownFile>;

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
  takeInEarlier(db, join(folder, 'notes.db'));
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

  const changed = new Set<string>();

  function set(path: string, file: KnownFile): void {
    files.set(path, file);
    changed.add(path);
  }

  function store(path: string, file: KnownFile, text: Uint8Array | null): void {
    putFile.run(path, file.hash, file.state, file.mode, text);
    set(path, file);
  }

  function putText(path: string, text: Uint8Array, known: Omit<KnownFile, 'hash'>): void {
    store(path, { ...known, hash: hash('sha256', text, 'base64') }, text);
  }

  /** The content, or the path of a file that holds it; undefined when nothing does. */
  const read = (path: string, { hash }: KnownFile): Buffer | string | undefined =>
    hash.startsWith(LARGE) ? large.find(hash.slice(LARGE.length)) : (getText.get(path, hash) ?? undefined);

  return {
    get files(): Files {
      return files;
    },
    read,
    readWhole(path: string, file: KnownFile): Buffer | undefined {
      const content = read(path, file);
      return typeof content === 'string' ? readFileSync(content) : content;
    },

    /** For the functions that follow: all changes or none. Until it has ended, what the files held before can still be read. */
    async change<Result>(work: (former: Files) => Promise<Result>): Promise<Result> {
      const former = files;
      files = new Map(former);
      changed.clear();
      db.exec('BEGIN');
      let result: Result;
      try {
        result = await work(former);
        for (const path of changed) dropOthers.run(path, files.get(path)?.hash ?? '');
        db.exec('COMMIT');
      } catch (error) {
        files = former;
        if (db.inTransaction) db.exec('ROLLBACK');
        throw error;
      }
      const hashes = Array.from(files.values(), ({ hash }) => hash).filter((hash) => hash.startsWith(LARGE));
      large.keepOnly(new Set(hashes.map((hash) => hash.slice(LARGE.length))));
      return result;
    },
    /** Takes in a file as it is now. Returns whether it is there, and throws when nobody may read it. */
    take(path: string): boolean {
      const fullPath = fullPathOf(vault, path);
      const stats = statOf(fullPath);
      if (!stats?.isFile()) return false;
      const size = Number(stats.size);
      const known = {
        state: stateIn(stats),
        mode: Number(stats.mode) & 0o777,
        isSettled: [stats.mtimeMs, stats.ctimeMs].every((time) => isSettled(Number(time))),
      };
      if (isText(path, size)) {
        putText(path, readPlainFileSync(fullPath), known);
        return true;
      }
      const content = size <= MAX_KEPT_BYTES ? large.keep(fullPath, known.state) : fileStateIn(known.state);
      const state = stateOf(fullPath) ?? ''; // a hard link changes it
      store(path, { ...known, hash: LARGE + content, state }, null);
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

/** Migration: an earlier version was killed while a command ran, and has left its snapshot. */
function takeInEarlier(db: Database.Database, file: string): void {
  if (!existsSync(file)) return;
  db.prepare('ATTACH ? AS earlier').run(file);
  db.exec(`
    INSERT INTO files
      SELECT path, hash, '0:' || length(text) || ':' || CAST(time * 1e6 AS INTEGER) || ':0', mode, text
      FROM earlier.notes JOIN earlier.texts USING (hash) WHERE base IS NULL;
    DETACH earlier`);
  rmSync(file);
}

export type SnapshotStore = ReturnType<typeof openStore>;
