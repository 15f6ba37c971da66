import { existsSync, rmSync, statfsSync } from 'node:fs';
import { workerData } from 'node:worker_threads';

import { fileIdentity, fileState, flushFolderSync, writeFileAtomicSync } from '../../platform/files';
import { answerRequests, isDatabaseDamage } from '../../platform/threads';
import { createTaskQueue } from '../../shared/task-queue';
import { tryTo } from '../../shared/values';
import { mayBeEmpty, mustBeFilled, requireVaultFolder } from '../vault/files/vault-folder';
import { backUpLost, type Backup } from './back-up-lost';
import { readDeletions } from './deletions';
import { isFull, withRoom } from './disk-room';
import { followGit, type GitRecords } from './git-records';
import { fullPathOf, keptAs, listGuarded, listOwn } from './guarded-files';
import { copyRoom, hashOf, TIMES } from './read-files';
import { readAllTimes, readInBatches, startHelpers, stopHelpers } from './read-with-helpers';
import { kindOf, type Named } from './rules';
import { type Outcome, settle } from './settle';
import { type KnownFile, openStore, type SnapshotStore, toKnown } from './snapshot-store';
import { takeOwnChange, type ToldChange } from './take-own-change';

/** Worker thread that keeps the snapshot of one vault: what all guarded files hold, each content once, and which file has which. */
export interface SnapshotPlace {
  vault: string;
  /** The skills that follow a person from vault to vault. */
  skills: string;
  folder: string;
  /** A file that is there while a command runs. After a kill or a power cut it tells that texts may have been lost. */
  mark: string;
  /** Tells the vault's folder from others, also after it was renamed; it is written into the mark. */
  vaultId: string;
}

/** What a command has done to the files, as far as somebody has to know of it. */
export interface Losses {
  backups: Backup[];
  /** Files of the program that are as they were before. */
  putBack: string[];
  /** Files whose former content was too large to be kept. */
  lost: string[];
}

/** A server is what a command has left running. */
type Running = 'command' | 'server' | 'nothing';

/** The changes since the last look, before it is decided what becomes of them. */
interface Findings {
  /** The times and the size of each. */
  changed: Map<string, readonly number[]>;
  gone: string[];
}

/** Idle threads only hold memory. */
const IDLE_TIMEOUT_MS = 60_000;
/** Of pictures and other large files. On a disk that is nearly full it is less. */
const MAX_COPIES_KB = 500_000;

const { vault, skills, folder, mark, vaultId } = workerData as SnapshotPlace;
const links = `${folder}/files`;
mustBeFilled(vault);
/** What may have changed the files since the last look. */
let running: Running = existsSync(mark) ? 'command' : 'nothing';
/** Files of the program that could not be put back yet. */
let waiting = new Set<string>();
/** Files of the program that were in the way of git. */
let aside = new Set<string>();
/** Of the vault's folder. */
let identity: string | undefined;
let store: SnapshotStore | undefined;
let git: GitRecords | undefined;
let files = new Map<string, KnownFile>();
let findings: Findings | undefined;

const enqueue = createTaskQueue();

const tasks = {
  /**
   * First half of an update: finds what has changed, everywhere or only in the files of the program whose path holds `part`. The
   * other half is another request, so that what the program itself has written until now is told in between, and not taken for
   * the work of a command.
   */
  look: (part?: string) =>
    enqueue(async (): Promise<void> => {
      // A command may empty the very folder; otherwise an empty one is the mount point of a disk that is away.
      if (identity && fileIdentity(vault) === identity) mayBeEmpty(vault);
      requireVaultFolder(vault); // otherwise every file would count as deleted
      identity = fileIdentity(vault);
      store ??= await withRoom(openSnapshot, () => fullPaths(listGuarded(vault, skills)), folder);
      const isAsked = (path: string) =>
        part === undefined || (kindOf(path) !== 'person' && path.includes(part));
      const paths = part === undefined ? listGuarded(vault, skills) : listOwn(vault).filter(isAsked);
      clearTimeout(idleTimer);
      startHelpers(paths.length);
      const changed = await findChanged(paths);
      const present = new Set(paths);
      for (const [path, [, , , inode]] of changed) {
        if (inode !== 0) continue;
        changed.delete(path); // deleted since it was listed
        present.delete(path);
      }
      findings = { changed, gone: [...files.keys()].filter((path) => isAsked(path) && !present.has(path)) };
    }),

  /**
   * Brings the snapshot up to date. If a command was running, the rules decide what becomes of the files that it has taken.
   * `named` is what the commands name in `.marigrove`, and `next` a command that begins now. Has to be repeated when it is not
   * done, because somebody is writing the same files.
   */
  update: (named: readonly Named[], nextRunning: Running, next?: string) =>
    enqueue(async (): Promise<Losses & { isDone: boolean }> => {
      const found = findings ?? { changed: new Map(), gone: [] };
      findings = undefined;
      const taking = () => takeIn(requireStore(), found, named, nextRunning !== 'nothing');
      const hasChanges = found.changed.size + found.gone.length > 0;
      const result = hasChanges
        ? await withRoom(taking, () => fullPaths([...found.changed.keys()]), folder)
        : { backups: [], putBack: [], lost: [], isDone: true };
      waiting = new Set([...waiting].filter((path) => files.has(path)));
      const isMarked = nextRunning !== 'nothing' || waiting.size > 0;
      if (isMarked !== existsSync(mark)) markRunning(isMarked);
      running = nextRunning;
      if (next !== undefined) letGitBegin(next);
      idleTimer = setTimeout(rest, IDLE_TIMEOUT_MS).unref();
      return result;
    }),

  /** Takes in what the program itself has changed. Returns the backup of what a command had taken from the file before that. */
  takeOwn: (path: string, change: ToldChange) =>
    enqueue(async (): Promise<Backup[]> => {
      const isFollowed = running !== 'nothing' || waiting.size > 0 || findings !== undefined;
      return store && isFollowed ? takeOwnChange({ vault, links, snapshot: store, files }, path, change) : [];
    }),

  /** Deletes the snapshot, unless it holds texts that are still to be backed up. */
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

const fullPaths = (paths: readonly string[]): string[] => paths.map((path) => fullPathOf(vault, path));

function requireStore(): SnapshotStore {
  if (!store) throw new Error('The snapshot is not open');
  return store;
}

function markRunning(isRunning: boolean): void {
  if (isRunning) writeFileAtomicSync(mark, vaultId, { mode: 0o600 });
  else rmSync(mark, { force: true });
  flushFolderSync(folder);
}

function letGitBegin(command: string): void {
  if (/\bgit\b/.test(command)) git ??= followGit(vault); // a person may have put the conversations into the commits since
  git?.begin();
  aside = new Set(tryTo(() => git?.stepAside(command))); // where that fails, git says why it does not run
}

function openSnapshot(): SnapshotStore {
  git = followGit(vault);
  try {
    return open();
  } catch (error) {
    if (!isDatabaseDamage(error)) throw error;
    rmSync(folder, { recursive: true, force: true });
    running = 'nothing';
    return open();
  }
}

function open(): SnapshotStore {
  const opened = openStore(folder, links);
  const { bavail, bsize } = statfsSync(folder);
  Atomics.store(copyRoom, 0, Math.min(MAX_COPIES_KB, (bavail * bsize) / 1000 / 20));
  files = opened.readFiles();
  return opened;
}

/** Takes the changes into the snapshot, after the files of the program have got back what the rules say. */
async function takeIn(
  snapshot: SnapshotStore,
  { changed, gone }: Findings,
  named: readonly Named[],
  isNextRunning: boolean,
): Promise<Losses & { isDone: boolean }> {
  const all = [...changed.keys(), ...gone];
  const settling = () => settleOwn(snapshot, all, changed, named);
  const outcomes = await withRoom(settling, () => fullPaths(all), vault);
  const outcomeOf = (path: string): Partial<Outcome> => outcomes.get(path) ?? {};
  // Otherwise somebody has changed or deleted it since, perhaps another command.
  const isAsSettled = (path: string) =>
    !outcomes.has(path) || fileState(fullPathOf(vault, path)) === outcomeOf(path).state;
  const stillWaiting = [...outcomes].filter(([, outcome]) => !outcome || outcome.fate === 'waits');
  const nextWaiting = new Set(stillWaiting.map(([path]) => path));
  const current = new Map(files);
  const backups: Backup[] = [];
  const lost: string[] = [];

  await snapshot.change(async () => {
    for (const path of all) {
      const known = files.get(path);
      const { written, state } = outcomeOf(path);
      if (known && nextWaiting.has(path)) current.set(path, { ...known, isUnsettled: true });
      else if (known && written !== undefined)
        current.set(path, remember(snapshot, path, known, written, state));
      else current.delete(path);
    }
    const unread = [...changed.keys()].filter((path) => !current.has(path));
    for await (const batch of readInBatches(vault, links, unread)) {
      for (const file of batch) {
        if (!isAsSettled(file.path)) continue;
        const known = files.get(file.path);
        if (known?.hash !== file.hash || known.mode !== file.mode) snapshot.put(file, known);
        current.set(file.path, toKnown(file));
      }
    }
    for (const path of unread) {
      const known = files.get(path);
      if (!known || !outcomes.has(path) || current.has(path)) continue;
      outcomes.set(path, undefined);
      nextWaiting.add(path);
      current.set(path, { ...known, isUnsettled: true });
    }
    const needsBackup = (path: string) =>
      kindOf(path) !== 'backup' &&
      (outcomeOf(path).fate ?? (running === 'nothing' ? '' : 'stays')) === 'stays';
    const found = await backUpLost(
      { vault, snapshot, files, current, changed, isNextRunning },
      all.filter(needsBackup),
    );
    backups.push(...found.backups);
    lost.push(...found.lost);
    const held = new Set([...current.values()].map(({ hash }) => hash));
    for (const path of all) {
      const { hash } = files.get(path) ?? {};
      if (hash && !held.has(hash)) snapshot.dropText(hash);
      if (files.has(path) && !current.has(path)) snapshot.dropFile(path);
    }
  });
  files = current;
  waiting = new Set([...[...waiting].filter((path) => !outcomes.has(path)), ...nextWaiting]);
  const putBack = all.filter((path) => outcomeOf(path).written !== undefined && !aside.has(path));
  return { backups, lost, putBack, isDone: [...outcomes.values()].every(Boolean) };
}

/** Decides what becomes of the files of the program. Undefined for one that somebody is writing right now. */
function settleOwn(
  snapshot: SnapshotStore,
  paths: readonly string[],
  changed: Findings['changed'],
  named: readonly Named[],
): Map<string, Outcome | undefined> {
  const outcomes = new Map<string, Outcome | undefined>();
  let deletions: ReadonlySet<unknown> | undefined;
  const around = {
    named,
    isDeletedElsewhere: (path: string) => (deletions ??= readDeletions(vault)).has(path),
    hasSteppedAside: (path: string) => aside.has(path),
    fateInGit: git?.fateNow(),
  };
  for (const path of paths) {
    const known = files.get(path);
    if (!known || kindOf(path) === 'person' || !(running === 'command' || waiting.has(path))) continue;
    const content = snapshot.read(known);
    if (content === undefined) continue;
    const taken = { ...known, path, fullPath: fullPathOf(vault, path), content, found: changed.get(path) };
    try {
      outcomes.set(path, settle(taken, around));
    } catch (error) {
      if (isFull(error)) throw error;
      outcomes.set(path, undefined);
    }
  }
  return outcomes;
}

function remember(
  snapshot: SnapshotStore,
  path: string,
  known: KnownFile,
  written: Uint8Array | string,
  state?: string,
): KnownFile {
  if (typeof written === 'string') return { ...known, isUnsettled: true, state };
  const times = [known.times[0] ?? 0, 0, written.length, 0];
  const file = { path, mode: known.mode, hash: hashOf(written), text: written, times };
  snapshot.put(file, known);
  return { ...toKnown(file), isUnsettled: true, state };
}

let idleTimer: NodeJS.Timeout | undefined;

/** Also lets go of deleted files, which would take their room as long as they are linked. */
function rest(): void {
  stopHelpers();
  if (running !== 'nothing' || waiting.size > 0 || findings) return;
  store?.tidy();
  for (const [path, known] of files) {
    const isLinked = keptAs(path, known.times[2] ?? 0) === 'link';
    if (isLinked && !store?.read(known)) files.set(path, { ...known, isUnsettled: true });
  }
}

/** Returns the times of the changed files. */
async function findChanged(paths: readonly string[]): Promise<Map<string, readonly number[]>> {
  if (files.size === 0) return new Map(paths.map((path) => [path, []]));
  const times = await readAllTimes(vault, paths);
  const changed = new Map<string, readonly number[]>();
  for (const [index, path] of paths.entries()) {
    const known = files.get(path);
    const start = index * TIMES;
    let hasChanged = !known || known.isUnsettled === true;
    for (let number = 0; number < TIMES && !hasChanged; number++) {
      hasChanged = known?.times[number] !== times[start + number];
    }
    if (hasChanged) changed.set(path, Array.from(times.subarray(start, start + TIMES)));
  }
  return changed;
}

answerRequests(tasks);
