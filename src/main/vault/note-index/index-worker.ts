import { existsSync, lstatSync } from 'node:fs';
import { dirname } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';

import { setDatabaseAside } from '../../../platform/files';
import { answerRequests } from '../../../platform/threads';
import { foldCase } from '../../../shared/fold-case';
import { createTaskQueue, shareRuns } from '../../../shared/task-queue';
import { makeFolder, requireVaultFolder } from '../files/vault-folder';
import { resolveVaultPath } from '../files/vault-path';
import { openNoteDatabase, type NoteDatabase } from './database';
import { createNoteFinder } from './find-notes';
import { createNoteWriter, type NoteWriter } from './note-writer';
import { readNote, versionOf } from './read-note';
import { syncNotes, type SyncReport } from './sync-notes';

/** Worker thread that writes the index of one vault, so that the main process never blocks on disk access. */
export interface IndexPlace {
  vaultPath: string;
  dbPath: string;
}

export type IndexTasks = typeof tasks;

const { vaultPath, dbPath } = workerData as IndexPlace;
let db: NoteDatabase;
let writer: NoteWriter;
let find: ReturnType<typeof createNoteFinder>;
let stopping = new AbortController();
const enqueue = createTaskQueue();
const changedMeanwhile = new Set<string>();

const sync = shareRuns((): Promise<SyncReport> => {
  const { signal } = stopping;
  return enqueue(() => {
    signal.throwIfAborted();
    requireVaultFolder(vaultPath); // otherwise every note would count as deleted
    return syncNotes(db, writer, vaultPath, { signal, changedMeanwhile });
  });
});

const tasks = {
  open() {
    makeFolder(dirname(dbPath), vaultPath);
    db = openNoteDatabase(dbPath);
    writer = createNoteWriter(db);
    find = createNoteFinder(db);
  },

  sync: () => sync(vaultPath),

  upsert(path: string, force: boolean) {
    const file = resolveVaultPath(vaultPath, path);
    const stats = lstatSync(file, { throwIfNoEntry: false });
    if (!stats?.isFile() || (!force && versionOf(stats) === writer.knownVersion(path))) return;
    const note = readNote(file, path, stats);
    writer.write([note]);
    changedMeanwhile.add(path);
    for (const other of writer.otherPaths(note)) if (hasLeft(other, path)) tasks.remove(other);
  },

  remove(path: string) {
    writer.remove([path]);
    changedMeanwhile.add(path);
  },

  addMove: (oldPath: string, newPath: string) => writer.addMove(oldPath, newPath),

  /** Where a file is now that lay at this path (see `NoteWriter.findMoved`). Syncs first: it may have been moved just now. */
  async findMoved(path: string, since?: number): Promise<string | undefined> {
    await sync(vaultPath);
    const place = writer.findMoved(path, since);
    return place !== undefined && existsSync(resolveVaultPath(vaultPath, place)) ? place : undefined;
  },

  findNotes: (query: string, count: number, lastFolder?: string) => find(query, count, lastFolder),

  /** Integrity check. It takes seconds in a large vault, so run it only after an error. */
  isSound: () => db.pragma('quick_check(1)', { simple: true }) === 'ok',

  /** Renames a damaged index, opens an empty one, and returns the new name of the old file. */
  async startOver(): Promise<string | undefined> {
    await closeDatabase();
    stopping = new AbortController();
    const kept = setDatabaseAside(dbPath);
    tasks.open();
    return kept;
  },

  async close() {
    await closeDatabase();
    parentPort?.close();
  },
};

/**
 * Whether a note was renamed from the old path. That is reported later, perhaps after the agent has replaced the file in its next
 * call. On disks that ignore upper and lower case, "Tea.md" still seems to be there when it is "TEA.md" now.
 */
const hasLeft = (oldPath: string, path: string): boolean =>
  foldCase(oldPath) === foldCase(path) || !existsSync(resolveVaultPath(vaultPath, oldPath));

/** Aborts a running sync after its current batch, and closes the database only then. */
async function closeDatabase(): Promise<void> {
  stopping.abort();
  await enqueue(() => {}); // waits for a running sync
  db?.close();
}

answerRequests(tasks);
