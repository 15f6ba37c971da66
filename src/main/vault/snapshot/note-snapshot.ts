import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';

import { listFolder } from '../../../platform/files';
import { startThread } from '../../../platform/threads';
import { createTaskQueue } from '../../../shared/task-queue';
import { appFolders } from '../../app-folders';
import { log } from '../../logging/logger';
import type { SnapshotPlace, SnapshotTasks } from './snapshot-worker';
import { scriptUrl } from './snapshot-worker?worker-file';

const MARK = 'command-running';

const logger = log.scope('note-snapshot');

/**
 * Looks for texts that notes have lost since a command began, and backs them up. Returns where they lie. Call it once more
 * when a command has ended that had left processes running.
 */
export type LookForLosses = (hasEnded: boolean) => Promise<readonly string[]>;

let takeSnapshot: (() => Promise<LookForLosses>) | undefined;

/**
 * Makes a snapshot of all notes before a command that may write to them, so that none of their texts goes for good. Throws
 * when that fails, for lack of room for example; the command must not run then. Undefined when no vault is open.
 */
export const snapshotNotes = async (): Promise<LookForLosses | undefined> => takeSnapshot?.();

/**
 * Vault service: the snapshot for the commands of the agent. It lies outside the vault, where no sync service uploads it,
 * and is deleted when the vault is closed. After a kill in the middle of a command the next start looks for its losses.
 */
export function startNoteSnapshot(vault: string): () => Promise<void> {
  const root = join(appFolders().data, 'note-snapshots');
  const folder = join(root, createHash('sha256').update(resolve(vault)).digest('hex').slice(0, 16));
  const place: SnapshotPlace = { vault, folder, mark: join(folder, MARK) };
  const enqueue = createTaskQueue();
  /** Of each command that runs, the backups since it began. */
  const commands = new Set<string[]>();
  let thread: ReturnType<typeof startThread<SnapshotTasks>> | undefined;
  let isClosed = false;

  const update = (ended?: string[]) =>
    enqueue(async () => {
      if (isClosed) throw new Error('The vault has been closed');
      if (ended) commands.delete(ended);
      thread ??= startThread<SnapshotTasks>(scriptUrl, place, 'The snapshot of the notes has been closed');
      try {
        const backup = await thread.ask('update', commands.size > 0);
        if (!backup) return;
        logger.info('Backed up what notes have lost:', backup);
        for (const backups of commands) backups.push(backup);
        ended?.push(backup);
      } catch (error) {
        logger.error('The notes could not be compared with their snapshot:', error);
        await thread.stop();
        thread = undefined; // the next one begins with what is on the disk
        throw error;
      }
    });

  const take = async (): Promise<LookForLosses> => {
    const backups: string[] = [];
    commands.add(backups);
    try {
      await update();
    } catch (error) {
      commands.delete(backups);
      throw error;
    }
    backups.length = 0; // this command has not begun yet
    return async (hasEnded) => {
      await update(hasEnded ? backups : undefined);
      return backups;
    };
  };

  void enqueue(() => removeOldSnapshots(root));
  const updateAlone = () => update().catch(() => {}); // it is in the log
  /** Stands for a command of the last start, which may have left processes that still write. */
  const earlier: string[] = [];
  if (existsSync(place.mark)) {
    commands.add(earlier);
    void updateAlone();
  }
  takeSnapshot = take;
  return async () => {
    takeSnapshot = undefined;
    commands.delete(earlier);
    // Of commands whose processes have not ended yet the mark stays, and the next start looks for their losses.
    if (existsSync(place.mark)) await updateAlone();
    await enqueue(() => {
      isClosed = true;
      return thread?.stop();
    });
  };
}

/** A killed program could not delete them. One that was in use by a command waits until its vault is opened again. */
async function removeOldSnapshots(root: string): Promise<void> {
  for (const { name } of listFolder(root)) {
    const isInUse = existsSync(join(root, name, MARK));
    if (!isInUse) await rm(join(root, name), { recursive: true, force: true }).catch(() => {});
  }
}
