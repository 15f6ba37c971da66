import { existsSync } from 'node:fs';
import { dirname } from 'node:path';

import { setDatabaseAside } from '../../platform/files';
import { isDatabaseDamage } from '../../platform/threads';
import { log } from '../logging/logger';
import { prepareForGit } from '../vault/files/git-files';
import { makeFolder } from '../vault/files/vault-folder';
import { silenceFolder } from '../vault/watching/vault-watcher';
import { catchUpSoon, startDreamCronScheduler, stopDreaming } from './consolidation/dream-service';
import { openExtractBuffer } from './consolidation/extract-buffer';
import { takeInList, writeMissingNotes } from './memories';
import { getMemorySystemConfig } from './memory-settings';
import { getMemoryDir, getMemoryFsContext, setMemoryFsContext, toNotePath } from './notes/memory-notes';
import { LIST, refreshOverviewsNow, refreshOverviewsSoon } from './notes/overview-files';
import { takeInAllNotes } from './notes/take-in-notes';
import { isWatchingNotes, startMemoryFileWatcher, stopMemoryFileWatcher } from './notes/watch-notes';
import { stopIndexing, updateIndex } from './search/memory-index';
import { stopSearching } from './search/search-runner';
import {
  closeMemoryDb,
  ensureMemoryDb,
  forgetNotePaths,
  getMemoryDb,
  isMemoryDbLost,
  memoryPathOf,
  noticeDamage,
  readMark,
  type MemoryDb,
} from './store/memory-db';
import { stopMemoryThread } from './store/memory-thread';
import { whenUnlocked } from './store/when-unlocked';

const logger = log.scope('memory');

let ready: Promise<void> = Promise.resolve();
/** False while the store is being opened or closed. */
let isReady = true;
/** Closes the store of the open vault, and opens it again. */
let reopen = () => {};
/** Resolves when the store that was open before is closed. All vaults share one: a late end would close that of the next. */
let closed: Promise<void> = Promise.resolve();

/**
 * Resolves when the store is open and the edited notes have been read, or when it could not be opened. One that was replaced,
 * deleted or damaged, or could not be opened before, is opened again.
 */
export async function memoryReady(): Promise<void> {
  if (isReady && isMemoryDbLost()) reopen();
  const db = getMemoryDb();
  if (db && isReady && watchNotes()) ready = readNotes(db); // the first notes of all, as after a pull
  for (let seen; seen !== ready;) await (seen = ready);
}

/** Runs work with the open store; once more when the store turns out to be damaged, and has been replaced. */
export async function withMemoryStore<Result>(
  work: (db: MemoryDb | null) => Result | Promise<Result>,
): Promise<Result> {
  await memoryReady();
  const db = getMemoryDb();
  try {
    return await work(db);
  } catch (error) {
    if (!isDatabaseDamage(error)) throw error;
    noticeDamage(error);
    await memoryReady();
    return work(getMemoryDb());
  }
}

/**
 * Vault service: opens the memory store of the vault, also while memory is switched off. The setting controls embedding,
 * recall and consolidation.
 */
export function startMemory(vaultPath: string): () => Promise<void> {
  let stop = openMemory(vaultPath);
  reopen = () => {
    const isAgain = getMemoryDb() !== null;
    void stop();
    stop = openMemory(vaultPath, { isAgain });
  };
  return () => stop();
}

function openMemory(vaultPath: string, { isAgain = false } = {}): () => Promise<void> {
  const stopping = new AbortController();
  const { signal } = stopping;
  isReady = false;
  const open = async (before: Promise<void>) => {
    await before;
    if (signal.aborted) return;
    openExtractBuffer(vaultPath);
    await initMemorySystem(vaultPath, signal, { isAgain });
    if (!signal.aborted) isReady = true;
  };
  ready = open(closed);
  const following = ready.then(() => startFollowing(signal));
  return () => {
    isReady = false;
    stopping.abort();
    closed = following
      .then(() => closeMemory(vaultPath))
      .catch((error) => logger.error('The memory could not be closed:', error));
    return closed;
  };
}

async function closeMemory(vaultPath: string): Promise<void> {
  await Promise.all([stopDreaming(), stopIndexing()]);
  stopMemoryFileWatcher();
  const db = getMemoryDb();
  if (db) {
    if (!existsSync(db.name)) await writeDeletedStore(db, vaultPath); // before a thread makes a new one
    await refreshOverviewsNow();
    await Promise.all([stopMemoryThread(db), stopSearching()]);
  }
  setMemoryFsContext(null);
  const damage = closeMemoryDb();
  if (damage) keepDamagedStore(vaultPath, damage); // once no thread has it open
}

/** A deleted file is whole as long as it is open. */
async function writeDeletedStore(db: MemoryDb, vaultPath: string): Promise<void> {
  try {
    makeFolder(dirname(db.name), vaultPath);
    await db.backup(db.name);
  } catch (error) {
    logger.error('The deleted memory store could not be written:', error);
  }
}

function keepDamagedStore(vaultPath: string, cause: unknown): void {
  const kept = setDatabaseAside(memoryPathOf(vaultPath));
  logger.warn('The memory store was damaged and comes back from its notes. It is kept as', kept, cause);
}

/**
 * Opens the store, and reads the notes that were changed while the program was closed. Once more, as when a sync service has
 * replaced the database, it leaves what was emptied, because an editor may still undo that, and the list, which may still have
 * what was just deleted.
 */
export async function initMemorySystem(
  vaultPath: string,
  signal?: AbortSignal,
  { isAgain = false } = {},
): Promise<void> {
  if (!vaultPath) return;
  try {
    const db = await whenUnlocked(() => {
      signal?.throwIfAborted(); // another vault does not wait for this one
      return openStore(vaultPath);
    });
    prepareForGit(vaultPath); // `git clean` takes the list of ignored files together with the store
    db.pragma('wal_autocheckpoint = 0'); // checkpoints take up to 50 ms, so the memory thread runs them
    const { memoryDirName } = getMemorySystemConfig();
    setMemoryFsContext({ vaultPath, memoryDirName });
    const folder = getMemoryDir(vaultPath, memoryDirName);
    silenceFolder(folder);
    await whenUnlocked(() => forgetNotePaths(db, toNotePath(vaultPath, folder))); // another folder may have been chosen
    await takeInAllNotes(db, { isStart: !isAgain, signal });
    if (!isAgain && readMark(db, LIST) === undefined) await takeInList(db, vaultPath);
  } catch (error) {
    if (!signal?.aborted) logger.error('memory.db init failed', error);
  }
}

function openStore(vaultPath: string): MemoryDb {
  try {
    return ensureMemoryDb(vaultPath, null, { busyTimeoutMs: 0 });
  } catch (error) {
    if (!isDatabaseDamage(error)) throw error;
    keepDamagedStore(vaultPath, error);
    return ensureMemoryDb(vaultPath, null, { busyTimeoutMs: 0 });
  }
}

/** Background work after the start: export, file watcher, schedule and embedding. */
async function startFollowing(signal: AbortSignal): Promise<void> {
  const db = getMemoryDb();
  if (!db || signal.aborted) return;
  watchNotes();
  await writeMissingNotes(db, signal);
  if (signal.aborted) return;
  refreshOverviewsSoon(db); // the program may have been closed right after a change
  startDreamCronScheduler();
  catchUpSoon();
  void updateIndex();
}

/**
 * Starts the file watcher, unless it is already running, and returns whether it did. Without a memory folder there is nothing to
 * watch.
 */
function watchNotes(): boolean {
  const place = getMemoryFsContext();
  const folder = place && getMemoryDir(place.vaultPath, place.memoryDirName);
  if (!folder || !existsSync(folder)) {
    stopMemoryFileWatcher();
    return false;
  }
  if (isWatchingNotes()) return false;
  startMemoryFileWatcher(folder, () => void withMemoryStore(readNotes));
  return true;
}

async function readNotes(db: MemoryDb | null): Promise<void> {
  try {
    if (db) await takeInAllNotes(db);
  } catch (error) {
    logger.warn('The changed notes could not be read in:', error);
  }
}
