import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import type { IndexAnswer, IndexPlace, IndexTask, IndexTasks } from './index-worker';
import { scriptUrl } from './index-worker?worker-file';

interface Waiting {
  resolve: (answer: never) => void;
  reject: (error: Error) => void;
}

/** Starts the thread that writes an index; it works off what it is asked, until it is stopped. */
export function startIndexThread(place: IndexPlace) {
  const worker = new Worker(scriptUrl, { workerData: place });
  const ended = once(worker, 'exit').catch(() => undefined);
  const waiting = new Map<number, Waiting>();
  let lastId = 0;
  let end: Error | undefined;

  const rejectAll = (error: Error) => {
    end ??= error;
    for (const { reject } of waiting.values()) reject(end);
    waiting.clear();
  };
  worker.on('message', (result: IndexAnswer) => {
    const caller = waiting.get(result.id);
    waiting.delete(result.id);
    if (waiting.size === 0) worker.unref(); // with nothing left to wait for, it keeps nobody from ending
    if ('failure' in result) caller?.reject(Object.assign(new Error(result.failure.message), result.failure));
    else caller?.resolve(result.answer as never);
  });
  worker.on('error', rejectAll);
  worker.on('exit', () => rejectAll(new Error('The note index has been closed')));
  worker.unref();

  return {
    ask<Name extends keyof IndexTasks>(
      name: Name,
      ...args: Parameters<IndexTasks[Name]>
    ): Promise<Awaited<ReturnType<IndexTasks[Name]>>> {
      return new Promise((resolve, reject) => {
        if (end) return reject(end);
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        worker.ref();
        worker.postMessage({ id, name, args } satisfies IndexTask);
      });
    },
    async stop(): Promise<void> {
      worker.ref();
      worker.postMessage({ id: 0, name: 'close', args: [] } satisfies IndexTask);
      await ended;
    },
  };
}
