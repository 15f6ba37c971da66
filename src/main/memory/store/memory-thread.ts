import { dirname } from 'node:path';

import { startThread } from '../../../platform/threads';
import { isMemoryDbInPlace, noticeDamage, type MemoryDb } from './memory-db';
import type { MemoryTasks } from './memory-worker';
import { scriptUrl } from './memory-worker?worker-file';

type MemoryThread = ReturnType<typeof startMemoryThread>;

const threads = new WeakMap<MemoryDb, MemoryThread>();

/**
 * Worker thread with its own connection to the same database. Starts with the first request. Throws when the disk of the
 * vault has been unplugged, because the shared index of the write-ahead log is mapped into memory, and reading a mapped
 * file that is gone ends the whole program (SIGBUS).
 */
export function memoryThread(db: MemoryDb): MemoryThread['ask'] {
  if (!isMemoryDbInPlace()) throw new Error(`The memory store cannot be found: ${db.name}`);
  const thread = threads.get(db) ?? startMemoryThread(dirname(dirname(db.name)));
  threads.set(db, thread);
  return thread.ask;
}

/** Stops the thread. It stays in the map, so that late requests fail instead of starting a new one. */
export async function stopMemoryThread(db: MemoryDb): Promise<void> {
  await threads.get(db)?.stop();
}

function startMemoryThread(vaultPath: string) {
  const endMessage = 'The memory store has been closed';
  const thread = startThread<MemoryTasks>(scriptUrl, { vaultPath }, endMessage, noticeDamage);
  thread.ask('open').catch(() => {}); // later requests report the same error
  return thread;
}
