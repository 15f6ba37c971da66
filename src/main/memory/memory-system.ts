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
  isMemoryDbDeleted,
  isMemoryDbReplaced,
  memoryPathOf,
  readMark,
  type MemoryDb,
} from './store/memory-db';
import { isMemorySound, noticeDamage, onMemoryDamage, stopMemoryThread } from './store/memory-thread';
import { isLocked, whenUnlocked } from './store/when-unlocked';

const logger = log.scope('memory');

let ready: Promise<void> = Promise.resolve();
let isReady = true;
/** A disk that was unplugged and came back has another file than the open one, and git may have deleted it. */
let reopenIfReplaced = () => {};
/** Another program has locked the database for so long that it could not be opened. */
let isLockedOut = false;
const RETRY_LOCKED_MS = 30_000;
/**
 * Resolves when the memory of the vault before has stopped. All share one open store: a memory that stops late would close
 * that of the next vault.
 */
let closed: Promise<unknown> = Promise.resolve();

/** Resolves when the store is open and the edited notes have been read, or when it could not be opened. */
export async function memoryReady(): Promise<void> {
  reopenIfReplaced();
  const db = getMemoryDb();
  if (db && isReady && watchNotes(db)) ready = readNotes(db); // the first notes of all, as after a pull
  for (let seen; seen !== ready;) await (seen = ready); // a damaged store is replaced meanwhile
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
  let memory = openMemory(vaultPath);
  let isClosed = false;
  let reopening: Promise<void> | undefined;

  const startOver = async (prepare: () => unknown) => {
    await memory.stop();
    if (isClosed) return;
    await prepare();
    memory = openMemory(vaultPath, { isAgain: true });
  };
  /** A backup that was copied over the open store is whole, and only does not fit to what was read before. */
  let wasSound = false;
  const replaceDamaged = async (cause: unknown) => {
    wasSound = !wasSound && (await isMemorySound(vaultPath));
    if (!wasSound) keepDamagedStore(vaultPath, cause);
  };
  const reopen = (prepare: () => unknown = () => {}) => {
    if (reopening) return;
    isReady = false;
    reopening = startOver(prepare)
      .catch((error) => logger.error('The memory store could not be opened again:', error))
      .finally(() => (reopening = undefined));
    ready = reopening;
  };
  onMemoryDamage((cause) => reopen(() => replaceDamaged(cause)));
  reopenIfReplaced = () => {
    if (isReady && (isMemoryDbReplaced() || isMemoryDbDeleted())) reopen();
  };
  const retry = setInterval(() => isReady && isLockedOut && reopen(), RETRY_LOCKED_MS).unref();
  const close = async () => {
    isClosed = true;
    clearInterval(retry);
    await reopening;
    await memory.stop();
  };
  return () => {
    const closing = close();
    closed = closing.catch(() => {});
    return closing;
  };
}

function keepDamagedStore(vaultPath: string, cause: unknown): void {
  const kept = setDatabaseAside(memoryPathOf(vaultPath));
  logger.warn('The memory store was damaged and comes back from its notes. It is kept as', kept, cause);
}

/** A deleted file is whole as long as it is open. */
async function writeDeletedStore(db: MemoryDb): Promise<void> {
  try {
    makeFolder(dirname(db.name));
    await db.backup(db.name);
  } catch (error) {
    logger.error('The deleted memory store could not be written:', error);
  }
}

function openMemory(vaultPath: string, { isAgain = false } = {}) {
  const stopping = new AbortController();
  const { signal } = stopping;
  isReady = false;
  const open = async (before: Promise<unknown>) => {
    await before;
    if (signal.aborted) return;
    openExtractBuffer(vaultPath);
    await initMemorySystem(vaultPath, signal, { isAgain });
    if (!signal.aborted) isReady = true;
  };
  ready = open(closed);
  const following = ready.then(() => startFollowing(signal));
  return {
    async stop(): Promise<void> {
      isReady = false;
      stopping.abort();
      await following;
      await Promise.all([stopDreaming(), stopIndexing()]);
      stopMemoryFileWatcher();
      const db = getMemoryDb();
      if (db) {
        if (isMemoryDbDeleted()) await writeDeletedStore(db); // before a thread makes a new one
        await refreshOverviewsNow();
        await Promise.all([stopMemoryThread(db), stopSearching()]);
      }
      setMemoryFsContext(null);
      closeMemoryDb();
    },
  };
}

/**
 * Opens the store, and reads the notes that were changed while the program was closed. Once more, as when a sync service has
 * replaced the database, it leaves what was emptied: an editor may still undo that.
 */
export async function initMemorySystem(
  vaultPath: string,
  signal?: AbortSignal,
  { isAgain = false } = {},
): Promise<void> {
  if (!vaultPath) return;
  isLockedOut = false;
  try {
    const db = await whenUnlocked(() => openStore(vaultPath));
    prepareForGit(vaultPath); // `git clean` takes the list of ignored files together with the store
    db.pragma('wal_autocheckpoint = 0'); // checkpoints take up to 50 ms, so the memory thread runs them
    const { memoryDirName } = getMemorySystemConfig();
    setMemoryFsContext({ vaultPath, memoryDirName });
    const folder = getMemoryDir(vaultPath, memoryDirName);
    silenceFolder(folder);
    await whenUnlocked(() => forgetNotePaths(db, toNotePath(vaultPath, folder))); // another folder may have been chosen
    await takeInAllNotes(db, { isStart: !isAgain, signal });
    if (readMark(db, LIST) === undefined) await takeInList(db, vaultPath);
  } catch (error) {
    isLockedOut = getMemoryDb() === null && isLocked(error);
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
  watchNotes(db);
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
function watchNotes(db: MemoryDb): boolean {
  const place = getMemoryFsContext();
  const folder = place && getMemoryDir(place.vaultPath, place.memoryDirName);
  if (!folder || !existsSync(folder)) {
    stopMemoryFileWatcher();
    return false;
  }
  if (isWatchingNotes()) return false;
  startMemoryFileWatcher(folder, () => void readNotes(db));
  return true;
}

const readNotes = (db: MemoryDb): Promise<void> =>
  takeInAllNotes(db).catch((error) => logger.warn('The changed notes could not be read in:', error));
