import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import type { FoundFiles, FoundLine, SearchJobs, SearchPlace } from './search-worker';
import { scriptUrl } from './search-worker?worker-file';

const TIME_LIMIT_MS = 30_000;

type Ask = <Job extends keyof SearchJobs>(
  thread: Worker,
  job: Job,
  ...args: Parameters<SearchJobs[Job]>
) => Promise<ReturnType<SearchJobs[Job]>>;

/** The newest files whose path matches. */
export const findFiles = (
  place: SearchPlace,
  glob: RegExp,
  limit: number,
  signal: AbortSignal,
): Promise<FoundFiles> => search(signal, ([thread], ask) => ask(thread, 'findFiles', place, glob, limit));

/** The first lines that match, in the order in which the file system lists the files. */
export const findLines = (
  place: SearchPlace,
  { pattern, glob, limit }: { pattern: RegExp; glob?: RegExp; limit: number },
  signal: AbortSignal,
): Promise<FoundLine[]> =>
  search(signal, async (threads, ask) => {
    const batches = (await ask(threads[0], 'listFiles', place, glob)).entries();
    const found: FoundLine[][] = [];
    let count = 0;
    const readOn = async (thread: Worker) => {
      for (const [number, batch] of batches) {
        const lines = await ask(thread, 'findLines', place, batch, pattern, limit);
        found[number] = lines;
        count += lines.length;
        // Batches are begun in order, so all that come before these lines are found as well.
        if (count >= limit) return;
      }
    };
    await Promise.all(threads.map(readOn));
    return found.flat().slice(0, limit);
  });

const startThread = (): Worker => {
  const thread = new Worker(scriptUrl);
  thread.on('error', () => {}); // whoever waits for an answer hears of it; nobody else has to
  thread.unref();
  return thread;
};
const startThreads = () => [startThread(), startThread(), startThread(), startThread()] as const;

let waitingThreads: ReturnType<typeof startThreads> | undefined;
let lastSearch: Promise<unknown> = Promise.resolve();

/** Runs one search after the other, on threads that stay for the next one. */
function search<Found>(
  signal: AbortSignal,
  work: (threads: ReturnType<typeof startThreads>, ask: Ask) => Promise<Found>,
): Promise<Found> {
  const result = lastSearch.then(async () => {
    signal.throwIfAborted();
    const tooLong = new AbortController();
    const timer = setTimeout(
      () => tooLong.abort(new Error('The search took longer than 30 seconds')),
      TIME_LIMIT_MS,
    );
    const stopped = AbortSignal.any([signal, tooLong.signal]);
    const threads = (waitingThreads ??= startThreads());
    try {
      return await work(threads, async (thread, job, ...args) => {
        thread.postMessage({ job, args });
        const [answer] = await once(thread, 'message', { signal: stopped });
        return answer;
      });
    } catch (error) {
      // An expression can keep a thread busy for ever, and ends only with it.
      waitingThreads = undefined;
      for (const thread of threads) void thread.terminate();
      throw stopped.aborted ? stopped.reason : error;
    } finally {
      clearTimeout(timer);
    }
  });
  lastSearch = result.catch(() => {});
  return result;
}
