import { createHash } from 'node:crypto';
import { existsSync, readFileSync, realpathSync, renameSync, statSync, watch } from 'node:fs';
import { rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join, relative, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { followOwnChanges, isOwnChange, listFolder, type OwnChange } from '../../platform/files';
import { startThread } from '../../platform/threads';
import { startStopwatch } from '../../shared/stopwatch';
import { createTaskQueue } from '../../shared/task-queue';
import { tryTo } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { appFolders, getUserAgentDir } from '../app-folders';
import { log } from '../logging/logger';
import { withSlashes } from '../vault/files/vault-path';
import { logDeletion } from './deletions';
import { namedOwnFiles } from './named-own-files';
import type { Backup, SnapshotPlace, SnapshotTasks } from './snapshot-worker';
import { scriptUrl } from './snapshot-worker?worker-file';

const MARK = 'command-running';
const DEATH_MARK = 'program-died';
/** A command that deletes or rewrites conversations does so with many, one after another. */
const LOOK_DELAY_MS = 500;

/** Whoever lists the conversations after a start does not wait longer for those that a command has taken. */
const MAX_START_MS = 5000;

/** Whoever asks for a file that lies in a stash waits so long for the command that takes it back. */
const MAX_STASH_MS = 5000;

/**
 * For so long a server may still write whose call has failed, and so may processes that a killed program or a command has left.
 */
const UNSEEN_MS = 10 * 60_000;

/** How often files are looked at that somebody keeps writing. */
const MAX_ATTEMPTS = 5;

const logger = log.scope('snapshot');

/**
 * Puts back what a command has taken from the program's own files, backs up what other files have lost since it began, and
 * returns where that lies. Call it once more when a command has ended that had left processes running. 'unseen' is for those
 * whose end nobody can tell.
 */
export interface LookForLosses {
  (processes: 'ended' | 'running' | 'unseen'): Promise<readonly Backup[]>;
  /** While the command takes back a stash, for which files step aside: none is put back before that has ended. */
  whileTakingBack: (work: () => Promise<void>) => Promise<void>;
  /** Puts back the files that were left in the stash until now. */
  endStash: () => void;
}
export type { Backup };

interface RunningWork {
  /** The command, or what a tool was asked for; empty before it begins. */
  asked: string;
  /** Not before it begins, and not when it has long left only a server running: then a sync service may have changed files. */
  isAtWork: boolean;
  /** The program's own files may lie in a stash that it takes back. Git refuses when they are there again. */
  hasStash?: boolean;
  /** Nobody learns when its processes end. */
  endsUnseen?: boolean;
  /** Since it began. */
  backups: Backup[];
}

interface Snapshot {
  deathMark: string;
  take: (asked: string) => Promise<LookForLosses>;
  prepare: () => void;
  bringBack: () => Promise<boolean>;
  started: Promise<void>;
}

let snapshot: Snapshot | undefined;

/**
 * Makes a snapshot of all files of the vault before a command that may write to them, so that nothing they hold goes for
 * good. Throws when that fails, for lack of room for example; the command must not run then. Undefined when no vault is open.
 */
export const snapshotNotes = async (asked = ''): Promise<LookForLosses | undefined> => snapshot?.take(asked);

/** The file that a command's watchdog makes when it finds that this program was killed, so that the next start knows when. */
export const deathMark = (): string => snapshot?.deathMark ?? '';

/** Reads the files ahead, while a model still writes its command: in a large vault the first snapshot takes seconds. */
export const prepareSnapshot = (): void => snapshot?.prepare();

/** Resolves when the conversations are back that a command had deleted while the program was killed. */
export const conversationsAreBack = async (): Promise<void> => {
  if (snapshot) await endsWithin(MAX_START_MS, snapshot.started);
};

/**
 * For a conversation that is not there, and before a list is changed: a command that still runs may have taken it. False when
 * none does.
 */
export const bringBackOwnFiles = async (): Promise<boolean> => (await snapshot?.bringBack()) ?? false;

/**
 * Vault service: the snapshot for the commands of the agent. It lies outside the vault, where no sync service uploads it,
 * and is deleted when the vault is closed. After a kill in the middle of a command the next start looks for its losses.
 */
export function startNoteSnapshot(vault: string): () => Promise<void> {
  const root = join(appFolders().data, 'note-snapshots');
  const name = shortHash(resolve(vault));
  const folder = join(root, name);
  const realVault = realPathOf(vault);
  const place: SnapshotPlace = {
    vault,
    skills: withSlashes(realPathOf(join(getUserAgentDir(), 'skills'))),
    folder,
    mark: join(folder, MARK),
    deathMark: join(folder, DEATH_MARK),
    vaultId: idOf(vault),
    deletions: join(appFolders().data, 'deletions', `${name}.jsonl`),
    sharedDeletions: join(vault, '.marigrove', 'deletions', `${shortHash(`${hostname()} ${root}`)}.jsonl`),
  };
  const enqueue = createTaskQueue();
  const commands = new Set<RunningWork>();
  let thread: ReturnType<typeof startThread<SnapshotTasks>> | undefined;
  let isClosed = false;

  const noteBackups = (backups: readonly Backup[], ended?: RunningWork) => {
    if (backups.length === 0) return;
    logger.info('Backed up what files have lost:', backups);
    for (const command of new Set([...commands, ...(ended ? [ended] : [])])) command.backups.push(...backups);
  };
  const update = (ended?: RunningWork, isOwnOnly = false) =>
    enqueue(async () => {
      if (isClosed) throw new Error('The vault has been closed');
      const named = [...commands].flatMap(({ asked }) => namedOwnFiles(asked));
      const isAtWork = [...commands].some((command) => command.isAtWork);
      if (ended) commands.delete(ended);
      thread ??= startThread<SnapshotTasks>(scriptUrl, place, 'The snapshot of the notes has been closed');
      try {
        for (let attempt = 1, isDone = false; !isDone; attempt++) {
          await thread.ask('look');
          const isLastAttempt = attempt === MAX_ATTEMPTS;
          const found = await thread.ask('update', commands.size > 0, {
            named,
            isAtWork,
            isLastAttempt,
            isOwnOnly,
          });
          noteBackups(found.backups, ended);
          isDone = found.isDone || commands.size > 0;
        }
        watchConversations();
      } catch (error) {
        logger.error('The files could not be compared with their snapshot:', error);
        await thread.stop();
        thread = undefined; // the next one begins with what is on the disk
        throw error;
      }
    });
  const updateAlone = (ended?: RunningWork) => update(ended).catch(() => {}); // it is in the log
  const putOwnBack = () => update(undefined, true).catch(() => {});
  const endUnseen = (command: RunningWork) => {
    command.endsUnseen = true;
    setTimeout(() => void updateAlone(command), UNSEEN_MS).unref();
  };

  const take = async (asked: string): Promise<LookForLosses> => {
    const command: RunningWork = { asked: '', isAtWork: false, backups: [] };
    commands.add(command);
    try {
      await update();
    } catch (error) {
      commands.delete(command);
      throw error;
    }
    const hasStash = /\bstash\s+(?:pop|apply)\b/.test(asked);
    Object.assign(command, { asked, isAtWork: true, hasStash });
    command.backups.length = 0; // it has not begun before
    watchConversations();
    const endStash = () => {
      if (!command.hasStash || !commands.has(command)) return;
      command.hasStash = false;
      void putOwnBack();
    };
    const look = async (processes: 'ended' | 'running' | 'unseen') => {
      if (processes === 'unseen') endUnseen(command);
      await update(processes === 'ended' ? command : undefined);
      setTimeout(() => (command.isAtWork = false), UNSEEN_MS).unref();
      return command.backups;
    };
    const whileTakingBack = async (work: () => Promise<void>) => {
      await putOwnBack(); // what was written since the stash was made is in the snapshot then
      await enqueue(work);
      endStash();
    };
    return Object.assign(look, { whileTakingBack, endStash });
  };

  const tellOwnChange = ({ path, joinFormer, ...change }: OwnChange) => {
    const inVault = withSlashes(relative(realVault, path));
    const isSkill = withSlashes(path).startsWith(`${place.skills}/`);
    const { after, text, added } = change;
    if ((after ?? text ?? added) === undefined)
      tryTo(() => logDeletion([place.deletions, place.sharedDeletions], inVault));
    if (!thread || (inVault.startsWith('../') && !isSkill)) return;
    thread
      .ask('takeOwn', isSkill ? withSlashes(path) : inVault, change)
      .then((taken) => {
        noteBackups(taken.backups);
        if (taken.text !== undefined) joinFormer?.(taken.text);
      })
      .catch((error) => logger.warn('The snapshot misses a change:', path, error));
  };
  const stopFollowing = followOwnChanges(tellOwnChange);

  /** While a long command runs, the conversations are to be whole again soon, and not only when it has ended. */
  let watcher: ReturnType<typeof watch> | undefined;
  let nextLook: NodeJS.Timeout | undefined;
  const mayLook = () => ![...commands].some(({ hasStash }) => hasStash);
  const watchConversations = () => {
    watcher?.close();
    const sessions = join(vault, '.marigrove', 'sessions');
    const lookSoon = (_event: string, name: string | null) => {
      if (name?.endsWith('.tmp') || isOwnChange(join(sessions, name ?? ''))) return;
      nextLook ??= setTimeout(() => {
        nextLook = undefined;
        if (mayLook()) void putOwnBack();
      }, LOOK_DELAY_MS);
    };
    watcher = commands.size > 0 && mayLook() ? tryTo(() => watch(sessions, lookSoon)) : undefined;
    watcher?.on('error', () => {});
  };

  const bringBack = async () => {
    if (![...commands].some((command) => command.isAtWork)) return false;
    const elapsed = startStopwatch();
    while (!mayLook() && elapsed() < MAX_STASH_MS) await sleep(50);
    await putOwnBack();
    return true;
  };

  /** After a kill, which may have left processes that still write. */
  const putBack = async () => {
    await enqueue(() => removeOldSnapshots(root));
    findMovedSnapshot(root, place);
    if (!existsSync(place.mark) || isClosed) return;
    const earlier: RunningWork = { asked: '', isAtWork: true, backups: [] };
    commands.add(earlier);
    endUnseen(earlier);
    await updateAlone();
    earlier.isAtWork = false;
  };
  const prepare = () => void (thread ?? updateAlone());
  snapshot = { deathMark: place.deathMark, take, prepare, bringBack, started: putBack() };
  return async () => {
    snapshot = undefined;
    await enqueue(() => {
      for (const command of commands) if (command.endsUnseen) commands.delete(command);
    });
    // Of commands whose processes have not ended yet the mark stays, and the next start looks for their losses.
    if (existsSync(place.mark)) await updateAlone();
    await enqueue(() => {
      isClosed = true;
      stopFollowing();
      watcher?.close();
      clearTimeout(nextLook);
      return thread?.stop();
    });
  };
}

const shortHash = (text: string): string => createHash('sha256').update(text).digest('hex').slice(0, 16);

/** As it is named in the program's own changes. */
const realPathOf = (path: string): string => tryTo(() => realpathSync(path)) ?? path;

/** Stays when the folder is renamed. Inodes are given to other folders later, at another time. */
function idOf(vault: string): string {
  const stats = statSync(vault, { throwIfNoEntry: false });
  return stats ? `${stats.ino} ${stats.birthtimeMs}` : '';
}

/** Somebody has renamed the vault's folder while a command was running: its snapshot has the name of the former place. */
function findMovedSnapshot(root: string, { folder, mark, vaultId }: SnapshotPlace): void {
  if (existsSync(mark) || !vaultId) return;
  const isOurs = (name: string) => tryTo(() => readFileSync(join(root, name, MARK), 'utf8')) === vaultId;
  const moved = listFolder(root).find(({ name }) => isOurs(name));
  if (moved) tryTo(() => renameSync(join(root, moved.name), folder));
}

/** A killed program could not delete them. One that was in use by a command waits until its vault is opened again. */
async function removeOldSnapshots(root: string): Promise<void> {
  for (const { name } of listFolder(root)) {
    const isInUse = existsSync(join(root, name, MARK));
    if (!isInUse) await rm(join(root, name), { recursive: true, force: true }).catch(() => {});
  }
}
