import { randomUUID } from 'node:crypto';
import {
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  fsyncSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statfsSync,
  statSync,
  writeSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { workerData } from 'node:worker_threads';

import { fileIdentity, flushFolderSync, isSettled, numberedPath, type OwnChange } from '../../platform/files';
import { answerRequests, isDatabaseDamage } from '../../platform/threads';
import { FAILURES, errorOf } from '../../shared/failures';
import { createTaskQueue } from '../../shared/task-queue';
import { codeOf, messageOf, tryTo } from '../../shared/values';
import { backUpTexts } from '../vault/files/back-up';
import { mayBeEmpty, mustBeFilled, requireVaultFolder } from '../vault/files/vault-folder';
import { withSlashes } from '../vault/files/vault-path';
import { newLogsOfOthers, readDeletions } from './deletions';
import { filesPulledSince } from './git-pull';
import { fullPathOf, isGuarded, keptAs, kindOf, listGuarded } from './guarded-files';
import { joinConversation } from './join-conversation';
import { type Circumstances, deleteAgain, type FormerContent, type Outcome, putBack } from './put-back';
import { copyRoom, EMPTY, hashOf, isCopy, type ReadFile, readFile, TIMES } from './read-files';
import { readAllTimes, readInBatches, startHelpers, stopHelpers } from './read-with-helpers';
import { type KnownFile, openStore, type SnapshotStore } from './snapshot-store';
import { withoutCommitted } from './without-committed';
import { withoutCopied } from './without-copied';

/** Worker thread that keeps the snapshot of one vault: what all guarded files hold, each content once, and which file has which. */
export interface SnapshotPlace {
  vault: string;
  /** The skills that follow a person from vault to vault. */
  skills: string;
  folder: string;
  /** A file that is there while a command runs. After a kill or a power cut it tells that texts may have been lost. */
  mark: string;
  /** Its time is that at which the program was killed, and the command with it. */
  deathMark: string;
  /** Tells the vault's folder from others, also after it was renamed; it is written into the mark. */
  vaultId: string;
  /** The log of what the person has deleted. */
  deletions: string;
  /** The same for other computers, in the vault: each has one of its own. */
  sharedDeletions: string;
}

/** Where former texts lie now, or what a command had written into files that were put back. */
export interface Backup {
  path: string;
  bytes: number;
  isOfCommand?: boolean;
}

/** A change of the program's own, as far as another thread can know it. */
export type ToldChange = Omit<OwnChange, 'path' | 'joinFormer'>;

/** What a command had taken from a file before the program wrote it. */
export interface TakenBefore {
  backups: Backup[];
  text?: string;
}

/** What has been at work since the last look. */
export interface WorkSince {
  /** What the commands name in `.marigrove`. */
  named: readonly string[];
  /** Whether one was, and not only a server that it has left running. */
  isAtWork: boolean;
  isLastAttempt: boolean;
  /** In the middle of a command, which may still give the person's files back, for example from a git stash. */
  isOwnOnly: boolean;
}

/** The changes since the last look, before it is decided what becomes of them. */
interface Findings {
  lookedAt: number;
  /** The times and the size of each. */
  changed: Map<string, readonly number[]>;
  gone: string[];
}

/** A sync service may bring the log of a deletion a moment before it deletes. */
const SYNC_MS = 10_000;

/** Idle threads only hold memory. */
const IDLE_TIMEOUT_MS = 60_000;
/** Of pictures and other large files. On a disk that is nearly full it is less. */
const MAX_COPIES_KB = 500_000;

const { vault, skills, folder, mark, deathMark, vaultId, deletions, sharedDeletions } =
  workerData as SnapshotPlace;
const links = join(folder, 'files');
mustBeFilled(vault);
let isCommandRunning = existsSync(mark);
let isAfterKill = isCommandRunning;
const killedAt = tryTo(() => statSync(deathMark).mtimeMs) ?? 0;
/** Whether one runs on after this update. */
let isNextRunning = false;
let lastLookAt = tryTo(() => statSync(mark).mtimeMs) ?? 0;
/** Of the vault's folder. */
let identity: string | undefined;
let store: SnapshotStore | undefined;
let files = new Map<string, KnownFile>();
let findings: Findings | undefined;

const enqueue = createTaskQueue();

const tasks = {
  /**
   * First half of an update: finds what has changed. The other half is another request, so that what the program itself has
   * written until now is told in between, and not taken for the work of a command.
   */
  look: () =>
    enqueue(async (): Promise<void> => {
      // A command may empty the very folder; otherwise an empty one is the mount point of a disk that is away.
      if (identity && fileIdentity(vault) === identity) mayBeEmpty(vault);
      requireVaultFolder(vault); // otherwise every file would count as deleted
      identity = fileIdentity(vault);
      store ??= await withRoom(openSnapshot, () => listGuarded(vault, skills), folder);
      const lookedAt = Date.now();
      const paths = listGuarded(vault, skills);
      clearTimeout(idleTimer);
      startHelpers(paths.length);
      const changed = await findChanged(paths);
      const present = new Set(paths);
      for (const [path, [, , , inode]] of changed) {
        if (inode !== 0) continue;
        changed.delete(path); // deleted since it was listed
        present.delete(path);
      }
      findings = { lookedAt, changed, gone: [...files.keys()].filter((path) => !present.has(path)) };
    }),

  /**
   * Brings the snapshot up to date. If a command was running, the program's own files are put back first, and what no file
   * holds any more is backed up; returns where. `isAnyRunning` tells whether one runs from now on. Has to be repeated when it
   * is not done, because somebody is writing the same files.
   */
  update: (isAnyRunning: boolean, work: WorkSince) =>
    enqueue(async (): Promise<{ backups: Backup[]; isDone: boolean }> => {
      isNextRunning = isAnyRunning;
      if (!findings || !store) return { backups: [], isDone: true };
      const found = work.isOwnOnly ? ownOf(findings) : findings;
      findings = undefined;
      const snapshot = store;
      const hasChanges = found.changed.size + found.gone.length > 0;
      const takeChanges = () => (hasChanges ? takeIn(snapshot, found, work) : { backups: [], isDone: true });
      const result = await withRoom(takeChanges, () => [...found.changed.keys()], folder);
      lastLookAt = found.lookedAt;
      isAfterKill = false;
      const isRunning = isNextRunning || !result.isDone;
      if (isRunning !== isCommandRunning) markRunning(isRunning);
      idleTimer = setTimeout(rest, IDLE_TIMEOUT_MS).unref();
      return result;
    }),

  /** Takes in what the program itself has changed. */
  takeOwn: (path: string, change: ToldChange) =>
    enqueue(async (): Promise<TakenBefore> => {
      const isFollowed = isCommandRunning || findings !== undefined;
      return store && isFollowed ? takeOwnChange(store, path, change) : { backups: [] };
    }),

  /** Deletes the snapshot, unless it holds texts that are still to be backed up. */
  close: () =>
    enqueue(() => {
      try {
        store?.close();
        if (!isCommandRunning) rmSync(folder, { recursive: true, force: true });
      } finally {
        process.exit(); // the caller waits for it
      }
    }),
};

export type SnapshotTasks = typeof tasks;

function markRunning(isRunning: boolean): void {
  if (isRunning) {
    const file = openSync(mark, 'w', 0o600);
    writeSync(file, vaultId);
    fsyncSync(file);
    closeSync(file);
    flushFolderSync(folder);
  } else rmSync(mark, { force: true });
  isCommandRunning = isRunning;
}

function openSnapshot(): SnapshotStore {
  try {
    return open();
  } catch (error) {
    if (!isDatabaseDamage(error)) throw error;
    rmSync(folder, { recursive: true, force: true });
    isCommandRunning = false;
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

/** Says of a full disk which one it is, and how much room these files need on it. */
async function withRoom<Result>(
  work: () => Result | Promise<Result>,
  paths: () => readonly string[],
  place: string,
): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    if (!/ENOSPC|SQLITE_FULL/.test(`${codeOf(error)} ${messageOf(error)}`)) throw error;
    const sizes = paths().map((path) => tryTo(() => statSync(fullPathOf(vault, path)).size) ?? 0);
    const { bavail, bsize } = statfsSync(firstExisting(place));
    throw errorOf(FAILURES.diskFull, {
      folder: place,
      needed: String(Math.ceil(sizes.reduce((sum, size) => sum + size, 0) / 1e6)),
      free: String(Math.floor((bavail * bsize) / 1e6)),
    });
  }
}

/** On a full disk not even the folder could be made. */
const firstExisting = (path: string): string => (existsSync(path) ? path : firstExisting(dirname(path)));

function ownOf({ lookedAt, changed, gone }: Findings): Findings {
  const isOwn = (path: string) => kindOf(path) !== 'person';
  return {
    lookedAt,
    changed: new Map([...changed].filter(([path]) => isOwn(path))),
    gone: gone.filter(isOwn),
  };
}

/** Takes the changes into the snapshot. */
async function takeIn(
  snapshot: SnapshotStore,
  { changed, gone }: Findings,
  { named, isAtWork, isLastAttempt }: WorkSince,
): Promise<{ backups: Backup[]; isDone: boolean }> {
  const outcomes = new Map<string, Outcome>();
  if (isCommandRunning) {
    const isPulled = isAtWork ? filesPulledSince(lastLookAt, vault) : () => true;
    const around = { vault, links, named, isPulled, since: lastLookAt, isAfterKill, killedAt };
    const appeared = [...changed].filter(([path]) => kindOf(path) !== 'person' && !files.has(path));
    const whenDeleted = appeared.length > 0 ? readDeletions(deletions) : () => undefined;
    for (const [path, found] of appeared) {
      const deletedAt = whenDeleted(path);
      const outcome = deletedAt && tryTo(() => deleteAgain(path, deletedAt, found, around));
      if (outcome) outcomes.set(path, outcome);
    }
    const logs = gone.length > 0 ? newLogsOfOthers(sharedDeletions, lastLookAt - SYNC_MS) : [];
    const whenDeletedElsewhere = readDeletions(...logs);
    for (const path of [...changed.keys(), ...gone]) {
      if (kindOf(path) === 'person' || !files.has(path)) continue;
      // Its text goes to the backups, in case that it has gone on here.
      if (!changed.has(path) && whenDeletedElsewhere(path)) continue;
      // Reading fails when the file is being deleted.
      const outcome = tryTo(() => settle(snapshot, path, changed.get(path), around)) ?? {
        former: 'changing',
      };
      outcomes.set(path, outcome.former === 'changing' && isLastAttempt ? { former: 'lost' } : outcome);
    }
  }
  const backups = await replaceContents(snapshot, [...changed.keys()], gone, outcomes);
  const all = [...outcomes.values()];
  const versions = all.flatMap(({ version }) => (version ? toBackup(version) : []));
  return {
    backups: [...backups, ...versions],
    isDone: all.every(({ former }) => former !== 'changing'),
  };
}

function settle(
  snapshot: SnapshotStore,
  path: string,
  found: readonly number[] | undefined,
  around: Circumstances,
): Outcome {
  const known = files.get(path);
  const content = known && snapshot.read(known.hash);
  if (!known || content === undefined) return { former: 'lost' };
  const { mode, times, added } = known;
  const whole = added && typeof content === 'object' ? withAdded(content, added) : content;
  const hash = added && typeof whole === 'object' ? hashOf(whole) : known.hash;
  return putBack({ path, mode, hash, writtenAt: times[0] ?? 0, found, read: () => whole }, around);
}

const withAdded = (content: Uint8Array, added: string): Uint8Array =>
  Buffer.concat([content, Buffer.from(added)]);

const toBackup = (path: string): Backup => ({ path, bytes: sizeOf(path) });

/** Returns where the contents were backed up that no file holds any more. */
async function replaceContents(
  snapshot: SnapshotStore,
  changed: readonly string[],
  gone: readonly string[],
  outcomes: ReadonlyMap<string, Outcome>,
): Promise<Backup[]> {
  const formerOf = (path: string) => outcomes.get(path)?.former ?? 'lost';
  const isHeldStill = (path: string) => ['back', 'changing'].includes(formerOf(path));
  const current = new Map(files);
  for (const path of [...changed, ...gone]) current.delete(path);
  const backups: Backup[] = [];
  try {
    await snapshot.change(async () => {
      // Not read again: another command may have changed it in the meantime.
      for (const [path, { joined, state }] of outcomes) {
        const known = files.get(path);
        if (!known || !isHeldStill(path)) continue;
        if (joined) {
          const file = { path, mode: known.mode, hash: hashOf(joined), text: joined, times: known.times };
          snapshot.put(file);
          current.set(path, { ...toKnown(file), isUnsettled: true });
        } else current.set(path, { ...known, isUnsettled: true, state: state ?? known.state });
      }
      for await (const batch of readInBatches(
        vault,
        links,
        changed.filter((path) => !isHeldStill(path)),
      )) {
        for (const file of batch) {
          const known = files.get(file.path);
          if (known?.hash !== file.hash || known.mode !== file.mode) snapshot.put(file);
          current.set(file.path, toKnown(file));
        }
      }
      const held = new Set([...current.values()].map(({ hash }) => hash));
      const lost = [...changed, ...gone].filter((path) => isLost(path, held));
      if (isCommandRunning) {
        const texts = withoutCopied(
          lost.filter((path) => formerOf(path) === 'lost').flatMap((path) => lostTextOf(snapshot, path)),
          changed.map((path) => fullPathOf(vault, path)),
        );
        const backup = await backUpLost(snapshot, current, texts);
        if (backup) backups.push(toBackup(backup));
        for (const { hash } of texts) held.add(hash);
        const replaced = [...outcomes.values()].flatMap((outcome) => outcome.replaced ?? []);
        const ofCommand = await backUpLost(snapshot, current, withoutCommitted(replaced, vault));
        if (ofCommand) backups.push({ ...toBackup(ofCommand), isOfCommand: true });
      }
      for (const hash of lost.map((path) => files.get(path)?.hash ?? ''))
        if (!held.has(hash)) snapshot.dropText(hash);
      for (const path of files.keys()) if (!current.has(path)) snapshot.dropFile(path);
    });
  } catch (error) {
    for (const { path } of backups) rmSync(path, { recursive: true, force: true }); // they are made again the next time
    throw error;
  }
  files = current;
  return backups;
}

function isLost(path: string, held: ReadonlySet<string>): boolean {
  const known = files.get(path);
  return known !== undefined && !held.has(known.hash);
}

function lostTextOf(snapshot: SnapshotStore, path: string): FormerContent[] {
  const { hash, mode } = files.get(path) ?? { hash: EMPTY, mode: 0 };
  const content = hash === EMPTY ? undefined : snapshot.read(hash);
  if (content === undefined) return [];
  return [{ path, mode, hash, read: () => snapshot.read(hash) ?? new Uint8Array() }];
}

/** The backups are guarded from now on, because a command that still runs may delete them at once. */
async function backUpLost(
  snapshot: SnapshotStore,
  current: Map<string, KnownFile>,
  lost: readonly FormerContent[],
): Promise<string | undefined> {
  if (lost.length === 0) return undefined;
  const work = () => backUpTexts(lost, vault);
  const backup = await withRoom(work, () => lost.map(({ path }) => path), vault);
  for (const { path, mode, hash, read } of lost) {
    const place = lost.length === 1 ? backup : join(backup, path);
    const content = read();
    const text = typeof content === 'string' ? undefined : content;
    if (typeof content === 'string' && isNextRunning) separateFrom(content, place);
    const file = {
      path: withSlashes(relative(vault, place)),
      mode,
      hash,
      text,
      times: [Date.now(), 0, 0, 0],
    };
    const earlier = current.get(file.path);
    if (earlier && earlier.hash !== hash) {
      // One of the same second, which a command has just deleted: it comes back under the next name.
      let number = 2;
      while (current.has(numberedPath(file.path, number))) number++;
      const next = numberedPath(file.path, number);
      snapshot.put({ ...earlier, path: next });
      current.set(next, { ...earlier, isUnsettled: true });
    }
    snapshot.put(file);
    current.set(file.path, { ...toKnown(file), isUnsettled: true });
  }
  return backup;
}

/** A copy that was linked into the backups is the same file, into which a command may write at once. */
function separateFrom(copy: string, backup: string): void {
  if (!isCopy(copy) || fileIdentity(copy) !== fileIdentity(backup)) return;
  const temporary = `${backup}.${randomUUID()}.tmp`;
  copyFileSync(backup, temporary, constants.COPYFILE_FICLONE);
  renameSync(temporary, backup);
}

function toKnown({ hash, mode, times }: ReadFile): KnownFile {
  return { hash, mode, times, isUnsettled: !times.slice(0, 2).every(isSettled) };
}

async function takeOwnChange(
  snapshot: SnapshotStore,
  path: string,
  { before, after, text, added }: ToldChange,
): Promise<TakenBefore> {
  const nothing = { backups: [] };
  const known = files.get(path);
  const isTaken = isCommandRunning && known && before !== undefined && !isInState(known, before);
  // A text that a command has deleted at once is no deletion of the program's.
  if (after === undefined && text === undefined && added === undefined) {
    if (isTaken) return nothing; // a damaged file that was set aside
    for (const one of files.keys()) {
      if (one !== path && !one.startsWith(`${path}/`)) continue;
      // The last update may have put it back a moment after it was deleted.
      if (kindOf(one) === 'conversation') rmSync(fullPathOf(vault, one), { force: true });
      files.delete(one);
      snapshot.dropFile(one);
    }
    return nothing;
  }
  if (!isGuarded(path)) return nothing;
  if (known && added !== undefined) {
    files.set(path, { ...known, added: (known.added ?? '') + added, state: after, isUnsettled: true });
    return nothing;
  }
  const file = ownFileOf(snapshot, path, known, text);
  if (!file) return nothing;
  let taken: TakenBefore = nothing;
  if (isTaken && known.hash !== file.hash && kindOf(path) !== 'conversation') {
    const isHeld = [...files].some(([other, { hash }]) => other !== path && hash === known.hash);
    const content = snapshot.read(known.hash);
    const backup = await backUpLost(snapshot, files, isHeld ? [] : lostTextOf(snapshot, path));
    taken = { backups: backup ? [toBackup(backup)] : [] };
    if (typeof content === 'object') taken.text = Buffer.from(content).toString();
  }
  snapshot.put(file);
  files.set(path, { ...toKnown(file), isUnsettled: true, state: after });
  return taken;
}

/** What the program has written, also when a command has written over it a moment later. */
function ownFileOf(
  snapshot: SnapshotStore,
  path: string,
  known: KnownFile | undefined,
  text: string | Uint8Array | undefined,
): ReadFile | undefined {
  const content = text === undefined ? undefined : Buffer.from(text);
  if (!content || keptAs(path, content.length) !== 'text') return tryTo(() => readFile(vault, links, path));
  const earlier = known && kindOf(path) === 'conversation' ? snapshot.read(known.hash) : undefined;
  const joined =
    typeof earlier === 'object'
      ? joinConversation(withAdded(earlier, known?.added ?? '').toString(), content.toString())
      : undefined;
  const whole = joined === undefined ? content : Buffer.from(joined);
  const times = [Date.now(), 0, whole.length, 0];
  return { path, mode: known?.mode ?? 0o600, hash: hashOf(whole), text: whole, times };
}

/** Whether nobody has written the file since the snapshot knows it, by its `fileState`. */
function isInState({ state, times }: KnownFile, asked: string): boolean {
  if (state !== undefined) return state === asked;
  const [inode, size, nanoseconds] = asked.split(':').map(Number);
  const [modifiedAt = 0, , knownSize, knownInode] = times;
  return inode === knownInode && size === knownSize && Math.abs((nanoseconds ?? 0) / 1e6 - modifiedAt) < 0.01;
}

function sizeOf(path: string): number {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats?.isDirectory()) return stats?.size ?? 0;
  return readdirSync(path).reduce((sum, name) => sum + sizeOf(join(path, name)), 0);
}

let idleTimer: NodeJS.Timeout | undefined;

/** Also lets go of deleted files, which would take their room as long as they are linked. */
function rest(): void {
  stopHelpers();
  if (isCommandRunning || findings) return;
  store?.tidy();
  for (const [path, known] of files) {
    const isLinked = keptAs(path, known.times[2] ?? 0) === 'link';
    if (isLinked && !store?.read(known.hash)) files.set(path, { ...known, isUnsettled: true });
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
