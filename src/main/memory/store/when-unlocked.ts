import { setTimeout as sleep } from 'node:timers/promises';

import { FileChangedError } from '../../../platform/files';
import { createTaskQueue } from '../../../shared/task-queue';
import { noticeDamage } from './memory-db';

const MAX_WAIT_MS = 10_000;
const RETRY_AFTER_MS = 20;

/** Whether a statement failed because another program, or the memory thread, is writing to the database. */
export const isLocked = (error: unknown): boolean =>
  (error as { code?: string }).code?.startsWith('SQLITE_BUSY') ?? false;

const enqueue = createTaskQueue();

/**
 * Runs a change of the memory database, and repeats it while the database is locked, or when somebody has just saved the note
 * that it changes. SQLite's own busy timeout would block the windows. The changes keep their order, so one must not wait for
 * another inside.
 */
export function whenUnlocked<Result>(change: () => Result): Promise<Result> {
  const deadline = performance.now() + MAX_WAIT_MS;
  return enqueue(async () => {
    for (;;) {
      try {
        return change();
      } catch (error) {
        noticeDamage(error);
        const isPassing = isLocked(error) || error instanceof FileChangedError;
        if (!isPassing || performance.now() >= deadline) throw error;
      }
      await sleep(RETRY_AFTER_MS);
    }
  });
}
