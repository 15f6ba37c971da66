import { createHash } from 'node:crypto';
import { existsSync, realpathSync } from 'node:fs';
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
import { OWN_FOLDER, type Rights } from './rules';
import type { Losses, SnapshotPlace, SnapshotTasks } from './snapshot-worker';
import { scriptUrl } from './snapshot-worker?worker-file';

const MARK = 'command-running';

/** Whoever lists the conversations does not wait longer for those that a command has taken. */
const MAX_LIST_MS = 5000;

/** After the last command the snapshot is deleted, which would hold the room of deleted pictures. */
const IDLE_MS = 10 * 60_000;

const logger = log.scope('guard');

/**
 * To be called when a command has ended. Does what the rules say with the files that it has taken since it began, and returns
 * that. `left` resolves when the processes that it has left running have ended, too.
 */
export type EndWork = (left?: Promise<unknown>) => Promise<Losses>;

interface Work extends Losses {
  /** Undefined for what a command has left running, such as a server. */
  rights?: Rights;
  /** It may still have changed files since the last look. */
  isOver?: boolean;
}

const newWork = (rights?: Rights): Work => ({ rights, backups: [], putBack: [], lost: [] });

interface Guard {
  begin: (rights: Rights) => Promise<EndWork>;
  prepare: () => void;
  bringBack: () => Promise<boolean>;
  started: Promise<void>;
}

let guard: Guard | undefined;

/**
 * Makes a snapshot of all files of the vault before a command that may write to them. Throws when that fails, for lack of room
 * for example; the command must not run then. Undefined when no vault is open.
 */
export const beginWork = async (rights: Rights): Promise<EndWork | undefined> => guard?.begin(rights);

/** Reads the files ahead, while a model still writes its command: in a large vault the first snapshot takes seconds. */
export const prepareGuard = (): void => guard?.prepare();

/** Resolves when the conversations are back that a command has deleted, which still runs or was killed with the program. */
export const conversationsAreBack = async (): Promise<void> => {
  if (guard) await endsWithin(MAX_LIST_MS, guard.started.then(guard.bringBack));
};

/** For whoever opens a file of the program that a running command may have taken. False when no command runs. */
export const bringBack = async (): Promise<boolean> => (await guard?.bringBack()) ?? false;

/**
 * Vault service: the guard of the files while the agent works. `rules.ts` says what it does. Its snapshot lies outside the vault,
 * where no sync service uploads it. After a kill in the middle of a command the next start looks for its losses.
 */
export function startGuard(vault: string): () => Promise<void> {
  const root = join(appFolders().data, 'note-snapshots');
  const folder = join(root, createHash('sha256').update(resolve(vault)).digest('hex').slice(0, 16));
  const realVault = realPathOf(vault);
  const skills = withSlashes(realPathOf(join(getUserAgentDir(), 'skills')));
  const place: SnapshotPlace = { vault, skills, folder, mark: join(folder, MARK) };
  const enqueue = createTaskQueue();
  const atWork = new Set<Work>();
  const start = () =>
    startThread<SnapshotTasks>(scriptUrl, place, 'The snapshot of the notes has been closed');
  let thread: ReturnType<typeof start> | undefined;
  let idleTimer: NodeJS.Timeout | undefined;
  let isClosed = false;

  const tell = ({ backups, putBack, lost }: Losses) => {
    if (backups.length + putBack.length + lost.length === 0) return;
    logger.info('A command has taken files:', { backups, putBack, lost });
    for (const work of atWork) {
      work.backups.push(...backups);
      work.putBack.push(...putBack);
      work.lost.push(...lost);
    }
  };

  const closeThread = async () => {
    await thread?.stop();
    thread = undefined;
  };
  const rest = () => (atWork.size === 0 ? closeThread() : undefined);

  /** Compares the files below a folder with the snapshot, and brings that up to date. `next` begins right after it. */
  const look = (next?: Work, below = '') =>
    enqueue(async () => {
      if (isClosed) throw new Error('The vault has been closed');
      clearTimeout(idleTimer);
      const works = [...atWork];
      const over = below ? [] : works.filter(({ isOver }) => isOver);
      thread ??= start();
      try {
        await thread.ask('find', below);
        tell(await thread.ask('settle', whatWorked(works), next !== undefined || over.length < works.length));
      } catch (error) {
        logger.error('The files could not be compared with their snapshot:', error);
        await closeThread();
        thread = start(); // what the program itself changes must be told all the same
        throw error;
      }
      for (const work of over) atWork.delete(work);
      if (next) atWork.add(next);
      idleTimer = setTimeout(() => void enqueue(rest), IDLE_MS).unref();
    });
  const lookAlone = (below?: string) => look(undefined, below).catch(() => {}); // it is in the log

  const begin = async (rights: Rights): Promise<EndWork> => {
    const command = newWork(rights);
    await look(command).catch((error) => {
      if (!rights.mayDeleteBackups) throw error;
      atWork.add(command); // makes room on a full disk
    });
    return async (left) => {
      if (left) {
        const server = newWork();
        atWork.add(server);
        void left.then(() => {
          server.isOver = true;
          return lookAlone();
        });
      }
      command.isOver = true;
      await look();
      return command;
    };
  };

  const bringBackNow = async () => {
    if (![...atWork].some(({ rights }) => rights)) return false;
    await lookAlone(`${OWN_FOLDER}/`); // elsewhere the command may be in the middle of its work
    return true;
  };

  const tellOwnChange = ({ path, ...change }: OwnChange) => {
    const name = withSlashes(pathForTools(realVault, path)); // absolute outside of the vault
    if (!thread || (isAbsolute(name) && !name.startsWith(`${skills}/`))) return;
    thread
      .ask('takeOwn', name, change)
      .then(tell)
      .catch((error) => logger.warn('The snapshot misses a change:', path, error));
  };
  const stopFollowing = followOwnChanges(tellOwnChange);

  const endEarlierWork = async () => {
    await enqueue(() => removeOldSnapshots(root));
    if (!existsSync(place.mark) || isClosed) return;
    const command = { ...newWork({ named: [], mayDeleteBackups: false }), isOver: true };
    const server = newWork(); // the killed program may have left one, which counts until the next look
    atWork.add(command).add(server);
    await lookAlone();
    server.isOver = true;
  };
  const prepare = () => void (thread ?? lookAlone());
  const started = endEarlierWork();
  guard = { begin, prepare, bringBack: bringBackNow, started };
  return async () => {
    guard = undefined;
    await started;
    // Of commands whose processes have not ended yet the mark stays, and the next start looks for their losses.
    if (atWork.size > 0) await lookAlone();
    await enqueue(() => {
      isClosed = true;
      clearTimeout(idleTimer);
      stopFollowing();
      return closeThread();
    });
  };
}

function whatWorked(works: readonly Work[]): Rights | 'server' | 'nothing' {
  const rights = works.flatMap((work) => work.rights ?? []);
  if (rights.length === 0) return works.length > 0 ? 'server' : 'nothing';
  return {
    named: rights.flatMap(({ named }) => named),
    mayDeleteBackups: rights.some(({ mayDeleteBackups }) => mayDeleteBackups),
  };
}

/** As it is named in the program's own changes. */
const realPathOf = (path: string): string => tryTo(() => realpathSync(path)) ?? path;

/** A killed program could not delete them. One that was in use by a command waits until its vault is opened again. */
async function removeOldSnapshots(root: string): Promise<void> {
  for (const { name } of listFolder(root)) {
    const isInUse = existsSync(join(root, name, MARK));
    if (!isInUse) await rm(join(root, name), { recursive: true, force: true }).catch(() => {});
  }
}
