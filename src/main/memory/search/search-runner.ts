import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { statSync } from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';

import { FAILURES, errorOf } from '../../../shared/failures';
import { createTaskQueue } from '../../../shared/task-queue';
import { log } from '../../logging/logger';
import type { MemoryDb } from '../store/memory-db';
import { memoryThread } from '../store/memory-thread';
import type { SearchAnswer } from './search-process';
import { scriptUrl } from './search-process?worker-file';
import type { FoundMemories, SearchRequest } from './search-store';

/** Some 5,000 memories. Searching fewer takes less time than starting a process. */
const LARGE_STORE_BYTES = 50_000_000;
/** Idle timeout of the process, which would only take up memory between conversations. */
const IDLE_MS = 5 * 60_000;

let running: { db: MemoryDb; child: ChildProcess } | undefined;
let idle: NodeJS.Timeout | undefined;
const enqueue = createTaskQueue();

/** Searches in the memory thread; a large store in a process of its own, or in the thread when that has died. */
export async function runSearch(db: MemoryDb, request: SearchRequest): Promise<FoundMemories> {
  const ask = memoryThread(db);
  if (statSync(db.name).size >= LARGE_STORE_BYTES) {
    try {
      return await enqueue(() => askProcess(db, request));
    } catch (error) {
      log.scope('memory').warn('The search process has failed:', error);
    }
  }
  return ask('search', request);
}

/** Ends the process, which has the store open. */
export async function stopSearching(): Promise<void> {
  clearTimeout(idle);
  const child = running?.child;
  running = undefined;
  if (!child?.connected) return;
  const ended = once(child, 'exit');
  child.ref();
  child.kill('SIGKILL');
  await ended;
}

async function askProcess(db: MemoryDb, request: SearchRequest): Promise<FoundMemories> {
  clearTimeout(idle);
  if (!running?.child.connected || running.db !== db) {
    await stopSearching();
    if (!db.open) throw errorOf(FAILURES.memoryClosed);
    running = { db, child: startProcess(dirname(dirname(db.name))) };
  }
  const { child } = running;
  const answered = new AbortController();
  const died = async () => {
    await once(child, 'exit', answered);
    throw new Error('The process has ended');
  };
  child.channel?.ref(); // a search keeps the program alive until it is answered
  try {
    child.send(request, () => {}); // a failure to send is followed by the exit of the process
    const [answer] = (await Promise.race([once(child, 'message', answered), died()])) as [SearchAnswer];
    if ('failure' in answer) throw new Error(answer.failure);
    return answer.found;
  } finally {
    answered.abort();
    child.channel?.unref();
    idle = setTimeout(() => void stopSearching(), IDLE_MS).unref();
  }
}

function startProcess(vaultPath: string): ChildProcess {
  const child = fork(fileURLToPath(scriptUrl), [vaultPath], { serialization: 'advanced' });
  child.on('error', () => undefined); // the request is notified by the exit of the process
  child.unref();
  child.channel?.unref();
  return child;
}
