import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';

import { connectThread, prefetch } from '../../platform/threads';
import { createTaskQueue } from '../../shared/task-queue';
import { waitAtMost } from '../../shared/wait-at-most';
import type {
  FoundFiles,
  FoundLine,
  NamedFiles,
  SearchPlace,
  SearchTasks,
  TextSearch,
} from './search-worker';
import { scriptUrl } from './search-worker?worker-file';

const TIMEOUT_MS = 30_000;
/** Idle threads hold some 50 MB, and after a long wait they are hardly faster than new ones. */
const IDLE_TIMEOUT_MS = 60_000;

/** The newest files whose path matches. */
export const findFiles = (
  place: SearchPlace,
  glob: RegExp,
  limit: number,
  signal: AbortSignal,
): Promise<FoundFiles> => search(signal, ({ walker }) => walker.ask('findFiles', place, glob, limit));

export const listEntries = (
  place: SearchPlace,
  { glob, isRecursive, limit }: { glob?: RegExp; isRecursive: boolean; limit: number },
  signal: AbortSignal,
) => search(signal, ({ walker }) => walker.ask('listEntries', place, glob, isRecursive, limit));

export interface FoundText {
  /** The newest first. */
  lines: FoundLine[];
  isCut: boolean;
  named: NamedFiles;
}

const MAX_NAMED = 20;
/** With fewer, the threads that read would wait for the one that lists. */
const BATCHES_AHEAD = 4;

export const findLines = (place: SearchPlace, wanted: TextSearch, signal: AbortSignal): Promise<FoundText> =>
  search(signal, async (threads) => {
    // In the order of the file system, which needs no look at each file.
    const found = await findInOrder(threads, place, { ...wanted, isNewestFirst: false });
    const isCut = found.length >= wanted.limit;
    const lines = isCut
      ? await findInOrder(threads, place, { ...wanted, isNewestFirst: true })
      : await sortByTime(threads, place, found);
    return { lines, isCut, named: await threads.walker.ask('namedFiles', place, MAX_NAMED) };
  });

async function sortByTime({ walker }: SearchThreads, place: SearchPlace, lines: FoundLine[]) {
  const files = await walker.ask('newestFirst', place, [...new Set(lines.map(({ file }) => file))]);
  const rankOf = new Map(files.map((file, index) => [file, index]));
  return lines.toSorted((a, b) => (rankOf.get(a.file) ?? 0) - (rankOf.get(b.file) ?? 0));
}

async function findInOrder(
  { walker, getReaders }: SearchThreads,
  place: SearchPlace,
  wanted: TextSearch & { isNewestFirst: boolean },
): Promise<FoundLine[]> {
  await walker.ask('listFiles', place, wanted);
  // Searching them starts before the directory walk ends.
  const batches = prefetch(() => walker.ask('nextFiles'), BATCHES_AHEAD);
  const found: FoundLine[][] = [];
  let count = 0;
  let next = 0;
  const readBatches = async (reader: SearchThread) => {
    for await (const batch of batches) {
      const number = next++;
      const lines = await reader.ask('findLines', place, batch, wanted);
      found[number] = lines;
      count += lines.length;
      if (count >= wanted.limit) return; // all earlier batches are already being searched
    }
  };
  await Promise.all(getReaders().map(readBatches));
  return found.flat().slice(0, wanted.limit);
}

function startThread() {
  const thread = new Worker(scriptUrl);
  return { ask: connectThread<SearchTasks>(thread), terminate: () => thread.terminate() };
}
type SearchThread = ReturnType<typeof startThread>;

/**
 * One thread lists the files, the others read them and start with the first search for text. Another core stays free for
 * the window.
 */
function startThreads() {
  const walker = startThread();
  let readers: SearchThread[] = [];
  const getReaders = () => {
    const count = Math.min(Math.max(availableParallelism() - 2, 4), 8);
    if (readers.length === 0) readers = Array.from({ length: count }, startThread);
    return readers;
  };
  const terminate = () => [walker, ...readers].forEach((thread) => void thread.terminate());
  return { walker, getReaders, terminate };
}
type SearchThreads = ReturnType<typeof startThreads>;

let threadPool: SearchThreads | undefined;
let idleTimer: NodeJS.Timeout | undefined;

function terminateThreads(): void {
  threadPool?.terminate();
  threadPool = undefined;
}

const enqueue = createTaskQueue();

/** Queue: runs one search at a time, on a pool of worker threads that is kept for a while for the next one. */
const search = <Found>(
  signal: AbortSignal,
  work: (threads: SearchThreads) => Promise<Found>,
): Promise<Found> =>
  enqueue(async () => {
    signal.throwIfAborted();
    clearTimeout(idleTimer);
    try {
      return await waitAtMost(
        { limitMs: TIMEOUT_MS, signal },
        work((threadPool ??= startThreads())),
        'The search',
      );
    } catch (error) {
      terminateThreads(); // a regular expression may backtrack for ever, and only terminating its thread stops it
      throw signal.aborted ? signal.reason : error;
    } finally {
      idleTimer = setTimeout(terminateThreads, IDLE_TIMEOUT_MS).unref();
    }
  });
