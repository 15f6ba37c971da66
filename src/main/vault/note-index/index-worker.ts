import { existsSync, lstatSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';

import { setAside } from '../../../platform/files';
import { answerRequests } from '../../../platform/threads';
import { createTaskQueue } from '../../../shared/task-queue';
import { makeFolder, requireVaultFolder } from '../vault-folder';
import { openNoteDatabase, type NoteDatabase } from './database';
import { createNoteWriter, type NoteWriter } from './note-writer';
import { readNote, wholeMilliseconds } from './read-note';
import { syncNotes, type SyncReport } from './sync-notes';

/** The thread that writes the index of one vault, so that the main process never waits for a disk. */
export interface IndexPlace {
  vaultPath: string;
  dbPath: string;
}

export type IndexTasks = typeof tasks;

const { vaultPath, dbPath } = workerData as IndexPlace;
let db: NoteDatabase;
let writer: NoteWriter;
let stopping = new AbortController();
const enqueue = createTaskQueue();
const changedMeanwhile = new Set<string>();

const tasks = {
  open() {
    makeFolder(dirname(dbPath), vaultPath);
    db = openNoteDatabase(dbPath);
    writer = createNoteWriter(db);
  },

  sync(): Promise<SyncReport> {
    const { signal } = stopping;
    return enqueue(() => {
      signal.throwIfAborted();
      requireVaultFolder(vaultPath); // or every note would count as removed
      return syncNotes(db, writer, vaultPath, { signal, changedMeanwhile });
    });
  },

  upsert(path: string, force: boolean) {
    const file = `${vaultPath}/${path}`;
    const stats = lstatSync(file, { throwIfNoEntry: false });
    if (!stats?.isFile() || (!force && wholeMilliseconds(stats) === writer.knownMtimeMs(path))) return;
    writer.write([readNote(file, path, stats)]);
    changedMeanwhile.add(path);
  },

  remove(path: string) {
    writer.remove([path]);
    changedMeanwhile.add(path);
  },

  /** Takes seconds in a large vault, so it is for an index that has given cause. */
  isSound: () => db.pragma('quick_check(1)', { simple: true }) === 'ok',

  /** Puts a damaged index aside and opens an empty one; answers where the old one is kept. */
  async startOver(): Promise<string | undefined> {
    await letGo();
    stopping = new AbortController();
    const kept = existsSync(dbPath) ? setAside(dbPath) : undefined;
    // The log belongs to the old file, and would be played into the new one.
    if (kept && existsSync(`${dbPath}-wal`)) renameSync(`${dbPath}-wal`, `${kept}-wal`);
    rmSync(`${dbPath}-shm`, { force: true });
    tasks.open();
    return kept;
  },

  async close() {
    await letGo();
    parentPort?.close();
  },
};

/** A running sync ends after the notes that it has in hand; the file must stay open for it until then. */
async function letGo(): Promise<void> {
  stopping.abort();
  await enqueue(() => {}); // waits for a running sync
  db?.close();
}

answerRequests(tasks);
