import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { workerData } from 'node:worker_threads';

import {
  fileIdentity,
  fileState,
  flushFile,
  flushFolderSync,
  type OwnChange,
  replaceFileSync,
  writeFileAtomicSync,
} from '../../platform/files';
import { answerRequests, isDatabaseDamage } from '../../platform/threads';
import { createLimitedQueue, createTaskQueue } from '../../shared/task-queue';
import { tryTo } from '../../shared/values';
import { mayBeEmpty, mustBeFilled, requireVaultFolder } from '../vault/files/vault-folder';
import { backUpLost, type Backup } from './back-up-lost';
import { fullPathOf, isGuarded, listGuarded } from './guarded-files';
import { joinConversation } from './join-conversation';
import { kindOf, type Rights, textToPutBack } from './rules';
import { type KnownFile, openStore, type SnapshotStore, stateOf } from './snapshot-store';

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
let store: SnapshotStore | undefined;
let files = new Map<string, KnownFile>();
/** The paths of files that have changed since the last look, before it is decided what becomes of them. */
let found: string[] | undefined;
let isWatching = existsSync(mark);

const enqueue = createTaskQueue();

const tasks = {
  /**
   * First half of a look: finds what has changed. The other half is another request, so that what the program itself has written
   * until now is told in between, and not taken for the work of a command.
   */
  find: () =>
    enqueue((): void => {
      // A command may empty the very folder; otherwise an empty one is the mount point of a disk that is away.
      if (identity && fileIdentity(vault) === identity) mayBeEmpty(vault);
      requireVaultFolder(vault); // otherwise every file would count as deleted
      identity = fileIdentity(vault);
      store ??= openSnapshot();
      const present = new Set(listGuarded(vault, skills));
      const hasChanged = (path: string) => {
        const known = files.get(path);
        return !known?.isSettled || known.state !== stateOf(fullPathOf(vault, path));
      };
      const gone = [...files.keys()].filter((path) => !present.has(path));
      found = [...[...present].filter(hasChanged), ...gone];
    }),

  /** Other half: does what the rules say with the files that the work has taken, and takes in all others as they are. */
  settle: (work: Work, goesOn: boolean) =>
    enqueue(async (): Promise<Losses> => {
      const [paths, snapshot] = [found ?? [], store];
      found = undefined;
      const losses =
        snapshot && paths.length > 0
          ? await snapshot.change(() => takeIn(snapshot, paths, work))
          : noLosses();
      if (goesOn !== existsSync(mark)) markWork(goesOn);
      isWatching = goesOn;
      return losses;
    }),

  /** Takes in what the program itself has changed. Returns what a command had taken from the file before that. */
  takeOwn: (path: string, change: Omit<OwnChange, 'path'>) =>
    enqueue((): Promise<Losses> | Losses => {
      if (!isWatching && !found) return noLosses(); // the next look reads it
      const snapshot = (store ??= openSnapshot());
      return snapshot.change(() => takeOwnChange(snapshot, path, change));
    }),

  /** Deletes the snapshot, unless it holds texts that may still be lost. */
  close: () =>
    enqueue(() => {
      try {
        store?.close();
        if (!existsSync(mark)) rmSync(folder, { recursive: true, force: true });
      } finally {
        process.exit(); // the caller waits for it
      }
    }),
};

export type SnapshotTasks = typeof tasks;

function openSnapshot(): SnapshotStore {
  const open = () => {
    const opened = openStore(vault, folder);
    files = opened.files;
    return opened;
  };
  try {
    return open();
  } catch (error) {
    if (!isDatabaseDamage(error)) throw error;
    rmSync(folder, { recursive: true, force: true });
    return open();
  }
}

function markWork(isAtWork: boolean): void {
  if (isAtWork) writeFileAtomicSync(mark, '', { mode: 0o600 });
  else rmSync(mark, { force: true });
  flushFolderSync(folder);
}

async function takeIn(snapshot: SnapshotStore, paths: readonly string[], work: Work): Promise<Losses> {
  // First, so that no new backup gets the name of one that was just deleted.
  const putBack =
    typeof work === 'string' ? [] : paths.filter((path) => tryTo(() => putFileBack(snapshot, path, work)));
  const flush = createLimitedQueue(MAX_CONCURRENT_FLUSHES);
  await Promise.all(putBack.map((path) => flush(() => flushFile(fullPathOf(vault, path)))));

  const current = new Map(files);
  for (const path of paths) {
    const isGone = stateOf(fullPathOf(vault, path)) === undefined;
    const file = tryTo(() => snapshot.take(path)); // one that nobody may read stays as it was known
    if (file) current.set(path, file);
    else if (isGone) current.delete(path);
  }
  const mayBeLost = work === 'nothing' ? [] : paths.filter((path) => kindOf(path) !== 'backup');
  const { backups, lost } = await backUpLost({ vault, store: snapshot, files, current }, mayBeLost);
  for (const [path, former] of files) {
    if (current.get(path)?.hash !== former.hash) snapshot.drop(path, former);
  }
  files = current;
  snapshot.tidy(files.values());
  return { backups, lost, putBack };
}

/** Returns whether the file was put back. Otherwise its former text goes to the backups. */
function putFileBack(snapshot: SnapshotStore, path: string, rights: Rights): boolean {
  const known = files.get(path);
  if (!known || kindOf(path) === 'person') return false;
  const fullPath = fullPathOf(vault, path);
  const content = snapshot.read(path, known);
  if (content === undefined) return false;
  const former = typeof content === 'string' ? readFileSync(content) : content;
  const ifStill = fileState(fullPath) ?? '';
  const now = ifStill ? readFileSync(fullPath) : undefined;
  const text = textToPutBack(path, former, now, rights);
  // The list of conversations is in the order of these times. With another text, the old time would show the old one.
  const setTime = (file: string) => utimesSync(file, new Date(), Number(known.state.split(':')[2]) / 1e9);
  if (!text) {
    if (now?.equals(former) && kindOf(path) === 'conversation') setTime(fullPath);
    return false;
  }
  mkdirSync(dirname(fullPath), { recursive: true });
  const temporary = `${fullPath}.${randomUUID()}.tmp`;
  try {
    writeFileSync(temporary, text, { mode: known.mode });
    if (text === former) setTime(temporary);
    replaceFileSync(temporary, fullPath, { ifStill });
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
  return true;
}

async function takeOwnChange(
  snapshot: SnapshotStore,
  path: string,
  { before, after, text, added }: Omit<OwnChange, 'path'>,
): Promise<Losses> {
  const former = files.get(path);
  const isTaken = former && before !== undefined && !former.state.startsWith(`${before}:`);
  if ((after ?? text ?? added) === undefined) {
    // Otherwise, for example, a damaged list was set aside, and has to come back.
    if (!isTaken) forget(snapshot, path);
    return noLosses();
  }
  if (!isGuarded(path)) return noLosses();

  const isConversation = kindOf(path) === 'conversation';
  const earlier = former && isConversation ? snapshot.read(path, former) : undefined;
  const joined = (written: Buffer) =>
    (Buffer.isBuffer(earlier) && joinConversation(earlier, written)) || written;
  let content = text === undefined ? undefined : joined(Buffer.from(text));
  if (added !== undefined && Buffer.isBuffer(earlier)) content = Buffer.concat([earlier, Buffer.from(added)]);
  const isText = content && snapshot.isText(path, content.length);
  // The very text that was written: a moment later the file may hold that of a command.
  const file =
    content && isText
      ? snapshot.put(path, content, {
          state: `${after}:`,
          mode: former?.mode ?? 0o600,
          isSettled: false,
        })
      : snapshot.take(path);
  if (!file) return noLosses();
  const current = new Map(files).set(path, file);
  const isLost = isTaken && !isConversation;
  const losses = await backUpLost({ vault, store: snapshot, files, current }, isLost ? [path] : []);
  if (former && former.hash !== file.hash) snapshot.drop(path, former);
  files = current;
  return { ...losses, putBack: [] };
}

function forget(snapshot: SnapshotStore, path: string): void {
  for (const [one, known] of files) {
    if (one !== path && !one.startsWith(`${path}/`)) continue;
    // The last look may have put it back a moment after it was deleted. A list may have been written anew since.
    if (kindOf(one) === 'conversation') rmSync(fullPathOf(vault, one), { force: true });
    files.delete(one);
    snapshot.drop(one, known);
  }
}

answerRequests(tasks);
