/*
 * Sends statements one at a time to a child process and collects the rows that it streams back.
 * The process starts with the first query, serves the following ones, and is killed on a timeout,
 * an abort, closing or a minute without work. The queries share one child variable, which works
 * because the queue lets a single ask run at a time.
 */
import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';

import { FAILURES, errorOf } from '../../../shared/failures';
import { createTaskQueue } from '../../../shared/task-queue';
import type { Row } from './outside-query';
import type { OutsideQuery, QueryAnswer } from './query-process';
import { scriptUrl } from './query-process?worker-file';

const TIME_LIMIT_MS = 10_000;
/** Idle timeout of the process, which would only take up memory between bursts of queries. */
const IDLE_MS = 60_000;

/** Runs untrusted SQL in a child process. The statements are queued. */
export function createQueryRunner(dbPath: string, timeLimitMs = TIME_LIMIT_MS) {
  let child: ChildProcess | undefined;
  let idle: NodeJS.Timeout | undefined;
  const enqueue = createTaskQueue();
  let closing = new AbortController();

  const endProcess = () => {
    child?.kill('SIGKILL');
    child = undefined;
  };

  async function ask(query: OutsideQuery, signal: AbortSignal): Promise<Row[]> {
    signal.throwIfAborted();
    clearTimeout(idle);
    if (!child?.connected) child = startProcess(dbPath); // it may have exited by itself
    const tooLong = errorOf(FAILURES.queryTooSlow, { n: timeLimitMs / 1000 });
    // The limit includes the time that a new process needs to start.
    const timer = setTimeout(endProcess, timeLimitMs);
    signal.addEventListener('abort', endProcess);
    const started = performance.now();
    try {
      return await answerOf(child, query);
    } catch (error) {
      // A killed process shows up as the exit error of answerOf, so the real cause is sorted out
      // here: first the abort, then the elapsed time.
      signal.throwIfAborted();
      throw performance.now() - started >= timeLimitMs ? tooLong : error;
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', endProcess);
      idle = setTimeout(endProcess, IDLE_MS).unref();
    }
  }

  return {
    run(sql: string, params: unknown[] = [], signal?: AbortSignal): Promise<Row[]> {
      const stop = AbortSignal.any([closing.signal, ...(signal ? [signal] : [])]);
      return enqueue(() => ask({ sql, params }, stop));
    },
    /** Aborts all queries and closes the index file. A later query starts a new process. */
    async close(): Promise<void> {
      // Listens before the kill, so that the exit is not missed. The ref below keeps the program
      // running until it comes.
      const ended = child?.connected && once(child, 'exit');
      child?.ref();
      closing.abort(new Error('The note index has been closed'));
      closing = new AbortController();
      clearTimeout(idle);
      endProcess();
      await ended;
    },
  };
}

function startProcess(dbPath: string): ChildProcess {
  // Advanced serialization keeps binary values binary, which JSON would not.
  const child = fork(fileURLToPath(scriptUrl), [dbPath], {
    serialization: 'advanced',
    execArgv: ['--max-semi-space-size=1'],
  });
  child.on('error', () => undefined); // callers are notified by the exit of the process
  child.unref();
  child.channel?.unref();
  return child;
}

function answerOf(child: ChildProcess, query: OutsideQuery): Promise<Row[]> {
  const rows: Row[] = [];
  return new Promise<Row[]>((resolve, reject) => {
    const onAnswer = (answer: QueryAnswer) => {
      if ('rows' in answer) return rows.push(...answer.rows);
      child.off('message', onAnswer).off('exit', onExit);
      if ('done' in answer) return resolve(rows);
      reject(Object.assign(new Error(answer.failure.message), answer.failure));
    };
    // The watchdog kills its own process when a query takes too much memory, so an exit without a
    // final answer is reported as that.
    const onExit = () => reject(errorOf(FAILURES.queryTooLarge));
    child.on('message', onAnswer).on('exit', onExit);
    child.send(query, (error) => error && onExit());
  });
}
