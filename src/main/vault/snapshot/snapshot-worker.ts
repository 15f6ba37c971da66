import { closeSync, existsSync, mkdirSync, openSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { workerData } from 'node:worker_threads';

import Database from 'better-sqlite3';

import { fileIdentity, flushFolderSync, listNotes } from '../../../platform/files';
import { answerRequests, isDatabaseDamage, startThread } from '../../../platform/threads';
import { ageOf } from '../../../shared/stopwatch';
import { backUpTexts } from '../files/back-up';
import { mayBeEmpty, mustBeFilled, requireVaultFolder } from '../files/vault-folder';
import { EMPTY, type ReadNote, readNotes, readTimes, SEPARATOR, TIMES } from './read-notes';
import type { ReadNotesTasks } from './read-notes-worker';
import { scriptUrl } from './read-notes-worker?worker-file';

/** Worker thread that keeps the snapshot of one vault: the texts of all notes, each once, and which note has which. */
export interface SnapshotPlace {
  vault: string;
  folder: string;
  /** A file that is there while a command runs. After a kill or a power cut it tells that texts may have been lost. */
  mark: string;
}

type KnownNote = Pick<ReadNote, 'times' | 'mode' | 'hash'>;

/** From so many notes on, other threads help to read them. */
const MANY_NOTES = 2000;
const HELPERS = 2;
/** Idle threads only hold memory. */
const IDLE_TIMEOUT_MS = 60_000;
const BATCH_NOTES = 100;
/** Some file systems count time in steps of two seconds: a note may change once more within one of them. */
const SETTLED_MS = 3000;

const { vault, folder, mark } = workerData as SnapshotPlace;
mustBeFilled(vault);
let isCommandRunning = existsSync(mark);
/** Of the vault's folder. */
let identity: string | undefined;
let db: Database.Database | undefined;
let notes = new Map<string, KnownNote>();

const tasks = {
  /**
   * Brings the snapshot up to date. If a command was running, the texts that no note holds any more are backed up first;
   * returns where. `isNextRunning` tells whether one runs from now on.
   */
  async update(isNextRunning: boolean): Promise<string | undefined> {
    // A command may empty the very folder; otherwise an empty one is the mount point of a disk that is away.
    if (identity && fileIdentity(vault) === identity) mayBeEmpty(vault);
    requireVaultFolder(vault); // otherwise every note would count as deleted
    identity = fileIdentity(vault);
    db ??= openSnapshot();
    const paths = listNotes(vault);
    startHelpers(paths.length);
    const changed = await findChanged(paths);
    const present = new Set(paths);
    const gone = [...notes.keys()].filter((path) => !present.has(path));
    const backup = changed.length + gone.length > 0 ? await replaceTexts(db, changed, gone) : undefined;
    if (isNextRunning !== isCommandRunning) markRunning(isNextRunning);
    idleTimer = setTimeout(stopHelpers, IDLE_TIMEOUT_MS).unref();
    return backup;
  },

  /** Deletes the snapshot, unless it holds texts that are still to be backed up. */
  close(): void {
    try {
      db?.close();
      if (!isCommandRunning) rmSync(folder, { recursive: true, force: true });
    } finally {
      process.exit(); // the caller waits for it
    }
  },
};

export type SnapshotTasks = typeof tasks;

function markRunning(isRunning: boolean): void {
  if (isRunning) {
    closeSync(openSync(mark, 'w', 0o600));
    flushFolderSync(folder);
  } else rmSync(mark, { force: true });
  isCommandRunning = isRunning;
}

function openSnapshot(): Database.Database {
  try {
    return openDatabase();
  } catch (error) {
    if (!isDatabaseDamage(error)) throw error;
    rmSync(folder, { recursive: true, force: true });
    isCommandRunning = false;
    return openDatabase();
  }
}

function openDatabase(): Database.Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, 'notes.db');
  closeSync(openSync(file, 'a', 0o600)); // SQLite gives its journal the same permissions
  const opened = new Database(file);
  opened.exec(`
    CREATE TABLE IF NOT EXISTS texts (hash TEXT PRIMARY KEY, text BLOB NOT NULL);
    CREATE TABLE IF NOT EXISTS notes (path TEXT PRIMARY KEY, hash TEXT NOT NULL, mode INTEGER NOT NULL) WITHOUT ROWID`);
  const rows = opened.prepare<[], [string, string, number]>('SELECT path, hash, mode FROM notes').raw().all();
  notes = new Map(rows.map(([path, hash, mode]) => [path, { hash, mode, times: [] }]));
  for (const parent of [folder, dirname(folder), dirname(dirname(folder))]) flushFolderSync(parent);
  return opened;
}

/** Returns where the texts were backed up that no note holds any more; undefined when there are none. */
async function replaceTexts(
  snapshot: Database.Database,
  changed: readonly string[],
  gone: readonly string[],
): Promise<string | undefined> {
  const current = new Map(notes);
  for (const path of [...changed, ...gone]) current.delete(path);
  let backup: string | undefined;
  snapshot.exec('BEGIN');
  try {
    const putText = snapshot.prepare('INSERT OR IGNORE INTO texts VALUES (?, ?)');
    const putNote = snapshot.prepare('INSERT OR REPLACE INTO notes VALUES (?, ?, ?)');
    for await (const batch of readInBatches(changed)) {
      for (const { path, hash, mode, times, text } of batch) {
        const known = notes.get(path);
        if (known?.hash !== hash || known.mode !== mode) {
          putText.run(hash, text);
          putNote.run(path, hash, mode);
        }
        const isSettled = times.slice(0, 2).every((time) => Math.abs(ageOf(time)) > SETTLED_MS);
        current.set(path, { hash, mode, times: isSettled ? times : [] });
      }
    }
    const held = new Set([...current.values()].map(({ hash }) => hash));
    const lost = [...changed, ...gone].flatMap((path) => {
      const note = notes.get(path);
      return note && !held.has(note.hash) ? { path, ...note } : [];
    });
    const readText = snapshot.prepare<[string], Uint8Array>('SELECT text FROM texts WHERE hash = ?').pluck();
    const texts = lost
      .filter(({ hash }) => hash !== EMPTY)
      .map(({ path, mode, hash }) => ({ path, mode, read: () => readText.get(hash) ?? new Uint8Array() }));
    if (isCommandRunning && texts.length > 0) backup = await backUpTexts(texts, vault);

    const dropText = snapshot.prepare('DELETE FROM texts WHERE hash = ?');
    for (const { hash } of lost) dropText.run(hash);
    const dropNote = snapshot.prepare('DELETE FROM notes WHERE path = ?');
    for (const path of notes.keys()) if (!current.has(path)) dropNote.run(path);
    snapshot.exec('COMMIT');
  } catch (error) {
    if (snapshot.inTransaction) snapshot.exec('ROLLBACK');
    if (backup) rmSync(backup, { recursive: true, force: true }); // the same texts are backed up the next time
    throw error;
  }
  notes = current;
  return backup;
}

const startHelper = () => startThread<ReadNotesTasks>(scriptUrl, undefined);
let helpers: ReturnType<typeof startHelper>[] = [];
let idleTimer: NodeJS.Timeout | undefined;

function startHelpers(noteCount: number): void {
  clearTimeout(idleTimer);
  if (noteCount < MANY_NOTES || helpers.length > 0) return;
  helpers = Array.from({ length: HELPERS }, startHelper);
}

function stopHelpers(): void {
  for (const helper of helpers) void helper.stop();
  helpers = [];
}

async function findChanged(paths: readonly string[]): Promise<readonly string[]> {
  if (notes.size === 0) return paths;
  const [own = [], ...others] = inSlices(paths, Math.ceil(paths.length / (helpers.length + 1)));
  const asked = others.map(async (slice, index) =>
    helpers[index]?.ask('readTimes', vault, slice.join(SEPARATOR)),
  );
  const found = [readTimes(vault, own.join(SEPARATOR)), ...(await Promise.all(asked))];
  return [own, ...others].flatMap((slice, index) => {
    const times = found[index] ?? [];
    return slice.filter((path, at) => {
      const known = notes.get(path)?.times;
      for (let number = 0; number < TIMES; number++) {
        if (known?.[number] !== times[at * TIMES + number]) return true;
      }
      return false;
    });
  });
}

/** The helpers read the next batches while one is stored. */
async function* readInBatches(paths: readonly string[]): AsyncGenerator<ReadNote[]> {
  const waiting = inSlices(paths, BATCH_NOTES).map((slice) => slice.join(SEPARATOR));
  const readNext = (batch: string, index: number) => {
    const answer = helpers[index % helpers.length]?.ask('readNotes', vault, batch);
    answer?.catch(() => {}); // it is thrown where it is awaited
    return answer ?? readNotes(vault, batch);
  };
  const reading: ReturnType<typeof readNext>[] = [];
  for (const [index, batch] of waiting.entries()) {
    reading.push(readNext(batch, index));
    if (reading.length > 2 * helpers.length) yield (await reading.shift()) ?? [];
  }
  for (const batch of reading) yield batch;
}

const inSlices = (paths: readonly string[], length: number): string[][] =>
  Array.from({ length: Math.ceil(paths.length / length) }, (_, index) =>
    paths.slice(index * length, (index + 1) * length),
  );

answerRequests(tasks);
