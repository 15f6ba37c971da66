import { on, once } from 'node:events';
import { Worker } from 'node:worker_threads';

import { createTaskQueue } from '../../shared/task-queue';
import type { FoundFiles, FoundLine, SearchJobs, SearchPlace } from './search-worker';
import { scriptUrl } from './search-worker?worker-file';

const TIMEOUT_MS = 30_000;
/** Idle threads hold some 40 MB, and after a long wait they are hardly faster than new ones. */
const IDLE_TIMEOUT_MS = 60_000;

/** The newest files whose path matches. */
export const findFiles = (
  place: SearchPlace,
  glob: RegExp,
  limit: number,
  signal: AbortSignal,
): Promise<FoundFiles> =>
  search(signal, ([thread], stopped) => ask(thread, stopped, 'findFiles', place, glob, limit));

/** The first lines that match, in the order in which the file system lists the files. */
export const findLines = (
  place: SearchPlace,
  { pattern, glob, limit }: { pattern: RegExp; glob?: RegExp; limit: number },
  signal: AbortSignal,
): Promise<FoundLine[]> =>
  search(signal, async ([walker, ...readers], stopped) => {
    const batches = listFiles(walker, stopped, place, glob);
    const found: FoundLine[][] = [];
    let count = 0;
    let next = 0;
    const readBatches = async (reader: Worker) => {
      for await (const batch of batches) {
        if (count >= limit) continue; // enough lines, and all earlier batches are already being searched
        const number = next++;
        const lines = await ask(reader, stopped, 'findLines', place, batch, pattern, limit);
        found[number] = lines;
        count += lines.length;
      }
    };
    await Promise.all(readers.map(readBatches));
    return found.flat().slice(0, limit);
  });

/** Streams batches of files, so that searching them starts before the directory walk ends. */
async function* listFiles(walker: Worker, stopped: AbortSignal, place: SearchPlace, glob?: RegExp) {
  const answers = on(walker, 'message', { signal: stopped });
  walker.postMessage({ job: 'listFiles', args: [place, glob] });
  for await (const [batch] of answers) {
    if (batch === null) return;
    yield String(batch);
  }
}

async function ask<Job extends keyof SearchJobs>(
  thread: Worker,
  stopped: AbortSignal,
  job: Job,
  ...args: Parameters<SearchJobs[Job]>
): Promise<ReturnType<SearchJobs[Job]>> {
  thread.postMessage({ job, args });
  const [answer] = await once(thread, 'message', { signal: stopped });
  return answer;
}

const startThread = (): Worker => {
  const thread = new Worker(scriptUrl);
  thread.on('error', () => {}); // an unhandled error event would crash the program; the pending request still rejects
  thread.unref();
  return thread;
};
const startThreads = () =>
  [startThread(), startThread(), startThread(), startThread(), startThread()] as const;

let threadPool: ReturnType<typeof startThreads> | undefined;
let idleTimer: NodeJS.Timeout | undefined;

function terminateThreads(): void {
  for (const thread of threadPool ?? []) void thread.terminate();
  threadPool = undefined;
}

const enqueue = createTaskQueue();

/** Queue: runs one search at a time, on a pool of worker threads that is kept for a while for the next one. */
function search<Found>(
  signal: AbortSignal,
  work: (threads: ReturnType<typeof startThreads>, stopped: AbortSignal) => Promise<Found>,
): Promise<Found> {
  return enqueue(async () => {
    signal.throwIfAborted();
    const timeout = new AbortController();
    const reason = new Error(`The search took longer than ${TIMEOUT_MS / 1000} seconds`);
    const timer = setTimeout(() => timeout.abort(reason), TIMEOUT_MS);
    const stopped = AbortSignal.any([signal, timeout.signal]);
    clearTimeout(idleTimer);
    try {
      return await work((threadPool ??= startThreads()), stopped);
    } catch (error) {
      terminateThreads(); // a regular expression may backtrack for ever, and only terminating its thread stops it
      throw stopped.aborted ? stopped.reason : error;
    } finally {
      clearTimeout(timer);
      idleTimer = setTimeout(terminateThreads, IDLE_TIMEOUT_MS).unref();
    }
  });
}
