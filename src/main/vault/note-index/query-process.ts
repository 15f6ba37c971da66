import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';

import { openForUntrustedSql, type Row } from './outside-query';

/**
 * Child process that runs untrusted SQL. SQLite cannot interrupt a statement that does not end, so its process has to
 * be killed. One thread runs the statements, the other is a watchdog for the memory.
 */
export interface OutsideQuery {
  sql: string;
  params: unknown[];
}

export type QueryAnswer = { rows: Row[] } | { done: true } | { failure: { message: string; code?: string } };

/** Some Chinese notes of 10 MB, the longest texts in the index, take that much when a function reads them. */
const MAX_MEMORY_GROWTH = 200_000_000;
const MEMORY_CHECK_INTERVAL_MS = 10;
const MAX_UNSENT_CHUNKS = 4;

interface Work {
  dbPath: string;
  /** Backpressure: the number of chunks that are not sent yet. Without a limit, a long result would fill the memory. */
  unsentChunks: Int32Array<SharedArrayBuffer>;
}

if (isMainThread) runWatchdog(process.argv[2] ?? '');
else answerQueries(workerData as Work);

function runWatchdog(dbPath: string): void {
  const unsentChunks = new Int32Array(new SharedArrayBuffer(4));
  const thread = new Worker(new URL(import.meta.url), {
    workerData: { dbPath, unsentChunks } satisfies Work,
    resourceLimits: { maxYoungGenerationSizeMb: 4 }, // rows are short-lived
  });
  const end = () => process.kill(process.pid, 'SIGKILL'); // `process.exit` would wait for the thread
  let memoryCheck: NodeJS.Timeout | undefined; // only during a query: between queries the process rests
  process.on('message', (query) => {
    const memoryBefore = process.memoryUsage.rss();
    clearInterval(memoryCheck);
    memoryCheck = setInterval(() => {
      if (process.memoryUsage.rss() - memoryBefore > MAX_MEMORY_GROWTH) end();
    }, MEMORY_CHECK_INTERVAL_MS);
    thread.postMessage(query);
  });
  process.on('disconnect', end);
  thread.on('message', (answer: QueryAnswer) => {
    if (!('rows' in answer)) clearInterval(memoryCheck);
    process.send?.(answer, () => {
      Atomics.sub(unsentChunks, 0, 1);
      Atomics.notify(unsentChunks, 0);
    });
  });
  thread.on('error', end);
}

function answerQueries({ dbPath, unsentChunks }: Work): void {
  let index: ReturnType<typeof openForUntrustedSql> | undefined;
  const send = (answer: QueryAnswer) => {
    parentPort?.postMessage(answer);
    const count = Atomics.add(unsentChunks, 0, 1) + 1;
    if (count > MAX_UNSENT_CHUNKS) Atomics.wait(unsentChunks, 0, count);
  };
  parentPort?.on('message', ({ sql, params }: OutsideQuery) => {
    try {
      index ??= openForUntrustedSql(dbPath);
      index.run(sql, params, (rows) => send({ rows }));
      send({ done: true });
    } catch (error) {
      const { message, code } = error as { message: string; code?: string };
      send({ failure: { message, code } });
    }
  });
}
