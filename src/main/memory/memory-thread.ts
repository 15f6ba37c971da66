import { dirname } from 'node:path';

import { isDatabaseDamage, startThread } from '../../platform/threads';
import type { MemoryDb } from './memory-db';
import type { MemoryTasks } from './memory-worker';
import { scriptUrl } from './memory-worker?worker-file';

type MemoryThread = ReturnType<typeof startMemoryThread>;

const threads = new WeakMap<MemoryDb, MemoryThread>();
let reportDamage: (error: unknown) => void = () => {};

/** Called when a request finds the store damaged. */
export function onMemoryDamage(report: (error: unknown) => void): void {
  reportDamage = report;
}

/** The thread that works on the same store beside the main process; it starts with the first request. */
export function memoryThread(db: MemoryDb): MemoryThread['ask'] {
  const thread = threads.get(db) ?? startMemoryThread(dirname(dirname(db.name)));
  threads.set(db, thread);
  return thread.ask;
}

/** Whoever still asks gets an error: the thread stays known, so that none is started anew. */
export async function stopMemoryThread(db: MemoryDb): Promise<void> {
  await threads.get(db)?.stop();
}

function startMemoryThread(vaultPath: string) {
  const endMessage = 'The memory store has been closed';
  const thread = startThread<MemoryTasks>(scriptUrl, { vaultPath }, endMessage, (error) => {
    if (isDatabaseDamage(error)) reportDamage(error);
  });
  thread.ask('open').catch(() => {}); // every later request fails, too
  return thread;
}
