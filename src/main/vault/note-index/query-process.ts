import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';

import { openForOutsiders, type Row } from './outside-query';

/**
 * Runs SQL from outside. A statement that does not end cannot be interrupted, only ended together with its process.
 * So one thread of this process works for it, and the other watches over what it takes.
 */
export interface OutsideQuery {
  sql: string;
  params: unknown[];
}

export type QueryAnswer = { rows: Row[] } | { done: true } | { failure: { message: string; code?: string } };

const MOST_MEMORY = 50_000_000;
const LOOK_EVERY_MS = 10;
const MOST_UNDERWAY = 4;

interface Work {
  dbPath: string;
  /** How many answers are on their way out. Without a limit, a long one would fill the memory while it waits. */
  underway: Int32Array<SharedArrayBuffer>;
}

if (isMainThread) watchOver(process.argv[2] ?? '');
else answerQueries(workerData as Work);

function watchOver(dbPath: string): void {
  const underway = new Int32Array(new SharedArrayBuffer(4));
  const thread = new Worker(new URL(import.meta.url), {
    workerData: { dbPath, underway } satisfies Work,
    resourceLimits: { maxYoungGenerationSizeMb: 4 }, // rows come and go quickly
  });
  const end = () => process.kill(process.pid, 'SIGKILL'); // an ordinary exit would wait for the thread
  let memoryBefore = Infinity;
  process.on('message', (query) => {
    memoryBefore = process.memoryUsage.rss();
    thread.postMessage(query);
  });
  process.on('disconnect', end);
  thread.on('message', (answer) => {
    process.send?.(answer, () => {
      Atomics.sub(underway, 0, 1);
      Atomics.notify(underway, 0);
    });
  });
  thread.on('error', end);
  setInterval(() => {
    if (process.memoryUsage.rss() - memoryBefore > MOST_MEMORY) end();
  }, LOOK_EVERY_MS);
}

function answerQueries({ dbPath, underway }: Work): void {
  let index: ReturnType<typeof openForOutsiders> | undefined;
  const send = (answer: QueryAnswer) => {
    parentPort?.postMessage(answer);
    const count = Atomics.add(underway, 0, 1) + 1;
    if (count > MOST_UNDERWAY) Atomics.wait(underway, 0, count);
  };
  parentPort?.on('message', ({ sql, params }: OutsideQuery) => {
    try {
      index ??= openForOutsiders(dbPath);
      index.run(sql, params, (rows) => send({ rows }));
      send({ done: true });
    } catch (error) {
      const { message, code } = error as { message: string; code?: string };
      send({ failure: { message, code } });
    }
  });
}
