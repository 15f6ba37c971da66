import { existsSync, rmSync } from 'node:fs';
import { workerData } from 'node:worker_threads';

import { fileIdentity, flushFile, flushFolderSync, writeFileAtomicSync } from '../../platform/files';
import { answerRequests, isDatabaseDamage } from '../../platform/threads';
import { createLimitedQueue, createTaskQueue } from '../../shared/task-queue';
import { tryTo } from '../../shared/values';
import { mayBeEmpty, mustBeFilled, requireVaultFolder } from '../vault/files/vault-folder';
import { backUpLost, type Backup } from './back-up-lost';
import { fullPathOf, listGuarded } from './guarded-files';
import { putBack } from './put-back';
import { kindOf, type Rights } from './rules';
import { openStore, type SnapshotStore, stateOf } from './snapshot-store';
import { isDeletion, takeOwnChange, type ToldChange } from './take-own-change';

/** Worker thread that keeps the snapshot of one vault. */
export interface SnapshotPlace {
  vault: string;
  /** The skills that follow a person from vault to vault. */
  skills: string;
  folder: string;
  /** A file that is there while a command runs. After a kill or a power cut it tells that texts may have been lost. */
  mark: string;
}

/** What has been at work since the last look: a command with its rights, what one has left running, or nothing of the agent. */
export type Work = Rights | 'server' | 'nothing';

/** What a command has done to the files, as far as somebody has to know of it. */
export interface Losses {
  backups: Backup[];
  /** Files of the program that are as they were before. */
  putBack: string[];
  /** Files whose former content was too large to be kept. */
  lost: string[];
}

const noLosses = (): Losses => ({ backups: [], putBack: [], lost: [] });

const MAX_CONCURRENT_FLUSHES = 32;

const { vault, skills, folder, mark } = workerData as SnapshotPlace;
mustBeFilled(vault);
/** Of the vault's folder. */
let identity: string | undefined;
let snapshot: SnapshotStore | undefined;
/** The files that have changed since the last look, before it is decided what becomes of them. */
let found: string[] | undefined;

const enqueue = createTaskQueue();

const tasks = {
  /**
   * First half of a look: finds what has changed below a folder. The other half is another request, so that what the program itself
   * has written until now is told in between, and not taken for the work of a command.
   */
  find: (below: string) =>
    enqueue((): void => {
      // A command may empty the very folder; otherwise an empty one is the mount point of a disk that is away.
      if (identity && fileIdentity(vault) === identity) mayBeEmpty(vault);
      requireVaultFolder(vault); // otherwise every file would count as deleted
      identity = fileIdentity(vault);
      const { files } = getSnapshot();
      const paths = new Set([...listGuarded(vault, skills), ...files.keys()]);
      found = [...paths].filter((path) => {
        const known = files.get(path);
        const isSame = () => known?.isSettled && known.state === stateOf(fullPathOf(vault, path));
        return path.startsWith(below) && !isSame();
      });
    }),

  /** Other half: does what the rules say with the files that the work has taken, and takes in all others as they are. */
  settle: (work: Work, goesOn: boolean) =>
    enqueue(async (): Promise<Losses> => {
      const paths = found ?? [];
      found = undefined;
      const losses = paths.length > 0 ? await settleFiles(paths, work, goesOn) : noLosses();
      if (goesOn !== existsSync(mark)) markWork(goesOn);
      return losses;
    }),

  /** Takes in what the program itself has changed. Returns what a command had taken from the file before that. */
  takeOwn: (path: string, change: ToldChange) =>
    enqueue(async (): Promise<Losses> => {
      // The next look reads it. But a last one may have put back what was deleted in the same moment.
      if (!existsSync(mark) && !found && !isDeletion(change)) return noLosses();
      const store = getSnapshot();
      return store.change(async () => {
        const mayBeLost = takeOwnChange(store, path, change) ? [path] : [];
        return { ...(await backUpLost(store, mayBeLost)), putBack: [] };
      });
    }),

  /** Deletes the snapshot, unless it holds texts that may still be lost. */
  close: () =>
    enqueue(() => {
      try {
        snapshot?.close();
        if (!existsSync(mark)) rmSync(folder, { recursive: true, force: true });
      } finally {
        process.exit(); // the caller waits for it
      }
    }),
};

export type SnapshotTasks = typeof tasks;

function getSnapshot(): SnapshotStore {
  try {
    return (snapshot ??= openStore(vault, folder));
  } catch (error) {
    if (!isDatabaseDamage(error)) throw error;
    rmSync(folder, { recursive: true, force: true });
    return (snapshot = openStore(vault, folder));
  }
}

function markWork(isAtWork: boolean): void {
  if (isAtWork) writeFileAtomicSync(mark, '', { mode: 0o600 });
  else rmSync(mark, { force: true });
  flushFolderSync(folder);
}

function settleFiles(paths: readonly string[], work: Work, goesOn: boolean): Promise<Losses> {
  const store = getSnapshot();
  return store.change(async () => {
    const restored: string[] = [];
    // First, so that no new backup gets the name of one that was just deleted.
    for (const path of paths) {
      const isThere = tryTo(() => store.take(path));
      if (isThere === undefined) continue; // one that nobody may read stays as it was known
      if (!isThere) store.forget(path);
      if (typeof work === 'string') continue;
      const isPutBack = tryTo(() => putBack(store, path, work));
      if (isPutBack) restored.push(path);
      // Another command may be deleting its folder: the next look tries again. Otherwise its former text goes to the backups.
      const known = store.former.get(path);
      if (isPutBack === undefined && goesOn && known) store.putSame(path, path, known);
    }
    const flush = createLimitedQueue(MAX_CONCURRENT_FLUSHES);
    await Promise.allSettled(restored.map((path) => flush(() => flushFile(store.fullPathOf(path)))));
    const mayBeLost = work === 'nothing' ? [] : paths.filter((path) => kindOf(path) !== 'backup');
    return { ...(await backUpLost(store, mayBeLost)), putBack: restored };
  });
}

answerRequests(tasks);
