import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import { connectThread } from '../../../platform/threads';
import type { IndexPlace, IndexTasks } from './index-worker';
import { scriptUrl } from './index-worker?worker-file';

/** Starts the worker thread that writes an index. */
export function startIndexThread(place: IndexPlace) {
  const worker = new Worker(scriptUrl, { workerData: place });
  const ended = once(worker, 'exit').catch(() => undefined);
  const ask = connectThread<IndexTasks>(worker, 'The note index has been closed');
  return {
    ask,
    async stop(): Promise<void> {
      ask('close').catch(() => {}); // the thread ends instead of answering
      await ended;
    },
  };
}
