import { createHash } from 'node:crypto';
import { existsSync, readFileSync, realpathSync, renameSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';

import { followOwnChanges, listFolder, type OwnChange } from '../../platform/files';
import { startThread } from '../../platform/threads';
import { createTaskQueue } from '../../shared/task-queue';
import { tryTo } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { appFolders, getUserAgentDir } from '../app-folders';
import { log } from '../logging/logger';
import { pathForTools, withSlashes } from '../vault/files/vault-path';
import { logDeletion } from './deletions';
import { namedOwnFiles } from './named-own-files';
import type { Named } from './rules';
import type { Losses, SnapshotPlace, SnapshotTasks } from './snapshot-worker';
import { scriptUrl } from './snapshot-worker?worker-file';

const MARK = 'command-running';

/** Whoever lists the conversations after a start does not wait longer for those that a command has taken. */
const MAX_START_MS = 5000;

/** For so long a server may still write whose call has failed, and so may processes that a killed program has left. */
const UNSEEN_MS = 10 * 60_000;

/** How often files are looked at that somebody keeps writing. */
const MAX_ATTEMPTS = 5;

const logger = log.scope('guard');

/**
 * Does what the rules say with the files that a command has taken since it began, and returns that. Call it once more when a
 * command has ended that had left processes running. 'unseen' is for those whose end nobody can tell.
 */
export type LookForLosses = (processes: 'ended' | 'running' | 'unseen') => Promise<Losses>;

interface RunningWork extends Losses {
  /** Undefined before it begins. */
  named?: Named;
  /** It has only left processes running, such as a server. What happens then to the files of the program is a person's doing. */
  hasEnded?: boolean;
  /** Nobody learns when its processes end. */
  endsUnseen?: boolean;
}

const noWork = (): RunningWork => ({ backups: [], putBack: [], lost: [] });

interface Guard {
  begin: (asked: string, named: Named) => Promise<LookForLosses>;
  prepare: () => void;
  bringBack: (part: string) => Promise<boolean>;
  started: Promise<void>;
}

let guard: Guard | undefined;

/** Another program may only have been asked to look into the folder, or at the backups. */
const mayDelete = (name: string) => /^(?!backups)./.test(name);

/**
 * Makes a snapshot of all files of the vault before a command that may write to them. Throws when that fails, for lack of room
 * for example; the command must not run then. Undefined when no vault is open.
 */
export const beginWork = async (
  asked = '',
  named: Named = { toChange: namedOwnFiles(asked), toDelete: namedOwnFiles(asked).filter(mayDelete) },
): Promise<LookForLosses | undefined> => guard?.begin(asked, named);

/** Reads the files ahead, while a model still writes its command: in a large vault the first snapshot takes seconds. */
export const prepareGuard = (): void => guard?.prepare();

/** Resolves when the conversations are back that a command had deleted while the program was killed. */
export const conversationsAreBack = async (): Promise<void> => {
  if (guard) await endsWithin(MAX_START_MS, guard.started);
};

/**
 * For whoever opens a file of the program while a command runs, which may have taken it: brings back those whose path holds
 * `part`. False when no command runs.
 */
export const bringBack = async (part: string): Promise<boolean> => (await guard?.bringBack(part)) ?? false;

/**
 * Vault service: the guard of the files while the agent works. `rules.ts` says what it does. Its snapshot lies outside the vault,
 * where no sync service uploads it, and is deleted when the vault is closed. After a kill in the middle of a command the next
 * start looks for its losses.
 */
export function startGuard(vault: string): () => Promise<void> {
  const root = join(appFolders().data, 'note-snapshots');
  const folder = join(root, createHash('sha256').update(resolve(vault)).digest('hex').slice(0, 16));
  const realVault = realPathOf(vault);
  const place: SnapshotPlace = {
    vault,
    skills: withSlashes(realPathOf(join(getUserAgentDir(), 'skills'))),
    folder,
    mark: join(folder, MARK),
    vaultId: idOf(vault),
  };
  const enqueue = createTaskQueue();
  const commands = new Set<RunningWork>();
  let thread: ReturnType<typeof startThread<SnapshotTasks>> | undefined;
  let isClosed = false;

  const tell = (losses: Losses) => {
    const { backups, putBack, lost } = losses;
    if (backups.length + putBack.length + lost.length > 0) logger.info('A command has taken files:', losses);
    for (const command of commands) {
      command.backups.push(...backups);
      command.putBack.push(...putBack);
      command.lost.push(...lost);
    }
  };

  interface Occasion {
    ended?: RunningWork;
    /** Whether its processes have ended, too. */
    isGone?: boolean;
    next?: string;
    part?: string;
  }
  const update = ({ ended, isGone = false, next, part }: Occasion = {}) =>
    enqueue(async () => {
      if (isClosed) throw new Error('The vault has been closed');
      const working = [...commands].filter(({ hasEnded }) => !hasEnded);
      const named = working.flatMap((command) => command.named ?? []);
      const isAnyAtWork = working.some((command) => command !== ended);
      const isAnyLeft = [...commands].some((command) => command !== ended || !isGone);
      const running = isAnyAtWork ? 'command' : isAnyLeft ? 'server' : 'nothing';
      thread ??= startThread<SnapshotTasks>(scriptUrl, place, 'The snapshot of the notes has been closed');
      try {
        for (let attempt = 1, isDone = false; !isDone && attempt <= MAX_ATTEMPTS; attempt++) {
          await thread.ask('look', part);
          const found = await thread.ask('update', named, running, next);
          tell(found);
          isDone = found.isDone || isAnyAtWork;
        }
      } catch (error) {
        logger.error('The files could not be compared with their snapshot:', error);
        await thread.stop();
        thread = undefined; // the next one begins with what is on the disk
        throw error;
      } finally {
        // Until now somebody may ask for what it has taken.
        if (ended) ended.hasEnded = true;
        if (ended && isGone) commands.delete(ended);
      }
    });
  const updateAlone = (occasion?: Occasion) => update(occasion).catch(() => {}); // it is in the log
  const endUnseen = (command: RunningWork) => {
    command.endsUnseen = true;
    setTimeout(() => void updateAlone({ ended: command, isGone: true }), UNSEEN_MS).unref();
  };

  const begin = async (asked: string, named: Named): Promise<LookForLosses> => {
    const command = noWork();
    commands.add(command);
    try {
      await update({ next: asked });
    } catch (error) {
      commands.delete(command);
      throw error;
    }
    Object.assign(command, noWork(), { named }); // what was lost before is not its work
    return async (processes) => {
      if (processes === 'unseen') endUnseen(command);
      await update({ ended: command, isGone: processes === 'ended' });
      return command;
    };
  };

  const bringBackNow = async (part: string) => {
    if ([...commands].every(({ hasEnded }) => hasEnded)) return false;
    await update({ part }).catch(() => {});
    return true;
  };

  const tellOwnChange = ({ path, ...change }: OwnChange) => {
    const name = withSlashes(pathForTools(realVault, path)); // absolute outside of the vault
    const isSkill = name.startsWith(`${place.skills}/`);
    if ((change.after ?? change.text ?? change.added) === undefined) tryTo(() => logDeletion(vault, name));
    if (!thread || (isAbsolute(name) && !isSkill)) return;
    thread
      .ask('takeOwn', name, change)
      .then((backups) => tell({ backups, putBack: [], lost: [] }))
      .catch((error) => logger.warn('The snapshot misses a change:', path, error));
  };
  const stopFollowing = followOwnChanges(tellOwnChange);

  /** After a kill, which may have left processes that still write. */
  const endEarlierWork = async () => {
    await enqueue(() => removeOldSnapshots(root));
    findMovedSnapshot(root, place);
    if (!existsSync(place.mark) || isClosed) return;
    const earlier = noWork();
    commands.add(earlier);
    endUnseen(earlier);
    await updateAlone({ ended: earlier });
  };
  const prepare = () => void (thread ?? updateAlone());
  guard = { begin, prepare, bringBack: bringBackNow, started: endEarlierWork() };
  return async () => {
    guard = undefined;
    await enqueue(() => {
      for (const command of commands) if (command.endsUnseen) commands.delete(command);
    });
    // Of commands whose processes have not ended yet the mark stays, and the next start looks for their losses.
    if (existsSync(place.mark)) await updateAlone();
    await enqueue(() => {
      isClosed = true;
      stopFollowing();
      return thread?.stop();
    });
  };
}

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
