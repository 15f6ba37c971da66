import { on, once } from 'node:events';
import { Worker } from 'node:worker_threads';

import type { FoundFiles, FoundLine, SearchJobs, SearchPlace } from './search-worker';
import { scriptUrl } from './search-worker?worker-file';

const TIME_LIMIT_MS = 30_000;
/** Waiting threads hold some 40 MB, and one that has waited for long starts hardly faster than a new one. */
const KEEP_MS = 60_000;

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
    const readOn = async (reader: Worker) => {
      for await (const batch of batches) {
        if (count >= limit) continue; // the batches before those that gave so many are all begun
        const number = next++;
        const lines = await ask(reader, stopped, 'findLines', place, batch, pattern, limit);
        found[number] = lines;
        count += lines.length;
      }
    };
    await Promise.all(readers.map(readOn));
    return found.flat().slice(0, limit);
  });

/** Batches of files, which can be read while the walk goes on. */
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
  thread.on('error', () => {}); // whoever waits for an answer hears of it; nobody else has to
  thread.unref();
  return thread;
};
const startThreads = () =>
  [startThread(), startThread(), startThread(), startThread(), startThread()] as const;

let waitingThreads: ReturnType<typeof startThreads> | undefined;
let retirement: NodeJS.Timeout | undefined;

function endThreads(): void {
  for (const thread of waitingThreads ?? []) void thread.terminate();
  waitingThreads = undefined;
}

let lastSearch: Promise<unknown> = Promise.resolve();

/** Runs one search after the other, on threads that stay a while for the next one. */
function search<Found>(
  signal: AbortSignal,
  work: (threads: ReturnType<typeof startThreads>, stopped: AbortSignal) => Promise<Found>,
): Promise<Found> {
  const result = lastSearch.then(async () => {
    signal.throwIfAborted();
    const tooLong = new AbortController();
    const reason = new Error(`The search took longer than ${TIME_LIMIT_MS / 1000} seconds`);
    const timer = setTimeout(() => tooLong.abort(reason), TIME_LIMIT_MS);
    const stopped = AbortSignal.any([signal, tooLong.signal]);
    clearTimeout(retirement);
    try {
      return await work((waitingThreads ??= startThreads()), stopped);
    } catch (error) {
      endThreads(); // an expression can keep a thread busy for ever, and ends only with it
      throw stopped.aborted ? stopped.reason : error;
    } finally {
      clearTimeout(timer);
      retirement = setTimeout(endThreads, KEEP_MS).unref();
    }
  });
  lastSearch = result.catch(() => {});
  return result;
}
