/*
 * Spreads the reading of many files over this thread and its helpers, and does all of it here when
 * no helpers run. The helpers are shared by the whole module: `startHelpers` has to come before
 * the reads that should profit, and `stopHelpers` empties the list, so that later reads stay on
 * this thread.
 */
import { startThread } from '../../platform/threads';
import { copyRoom, type ReadFile, readFiles, readTimes, SEPARATOR, TIMES } from './read-files';
import type { ReadFilesTasks } from './read-files-worker';
import { scriptUrl } from './read-files-worker?worker-file';

/** From so many files on, other threads help to read them. */
const MANY_FILES = 2000;
const HELPERS = 2;
const BATCH_FILES = 100;

/**
 * The helpers get the shared counter itself, so all threads draw on one allowance for copies.
 */
const startHelper = () => startThread<ReadFilesTasks>(scriptUrl, copyRoom);
let helpers: ReturnType<typeof startHelper>[] = [];

export function startHelpers(fileCount: number): void {
  if (fileCount < MANY_FILES || helpers.length > 0) return;
  helpers = Array.from({ length: HELPERS }, startHelper);
}

export function stopHelpers(): void {
  for (const helper of helpers) void helper.stop();
  helpers = [];
}

/** The same as `readTimes`, with a part for each thread. */
export async function readAllTimes(vault: string, paths: readonly string[]): Promise<Float64Array> {
  // An empty list would be joined and split into one path again, whose four numbers do not fit
  // into an array of length 0.
  if (paths.length === 0) return new Float64Array();
  const [own = [], ...others] = inSlices(paths, Math.ceil(paths.length / (helpers.length + 1)));
  // Asked before this thread reads its own part, which blocks it. Rounding up leaves at most one
  // slice for each helper.
  const asked = others.map(async (slice, index) =>
    helpers[index]?.ask('readTimes', vault, slice.join(SEPARATOR)),
  );
  const times = new Float64Array(paths.length * TIMES);
  times.set(readTimes(vault, own.join(SEPARATOR)));
  for (const [index, found] of (await Promise.all(asked)).entries()) {
    // With 5 paths and 2 helpers the slices hold 2, 2 and 1, so the helpers' numbers begin at 8
    // and 16.
    if (found) times.set(found, (index + 1) * own.length * TIMES);
  }
  return times;
}

/** The helpers read the next batches while one is stored. */
export async function* readInBatches(
  vault: string,
  links: string,
  paths: readonly string[],
): AsyncGenerator<ReadFile[]> {
  const waiting = inSlices(paths, BATCH_FILES).map((slice) => slice.join(SEPARATOR));
  const readNext = (batch: string, index: number) => {
    const answer = helpers[index % helpers.length]?.ask('readFiles', vault, links, batch);
    answer?.catch(() => {}); // it is thrown where it is awaited
    return answer ?? readFiles(vault, links, batch);
  };
  const reading: ReturnType<typeof readNext>[] = [];
  for (const [index, batch] of waiting.entries()) {
    reading.push(readNext(batch, index));
    // With 2 helpers the fifth batch makes this wait for the first, so the order of the paths is
    // kept. Without helpers each batch is yielded at once.
    if (reading.length > 2 * helpers.length) yield (await reading.shift()) ?? [];
  }
  for (const batch of reading) yield batch;
}

const inSlices = (paths: readonly string[], length: number): string[][] =>
  Array.from({ length: Math.ceil(paths.length / length) }, (_, index) =>
    paths.slice(index * length, (index + 1) * length),
  );
