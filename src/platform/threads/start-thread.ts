import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import { connectThread, type Tasks } from './thread-requests';

/** Starts a worker thread that offers its tasks with `answerRequests`. Its task "close" has to end it. */
export function startThread<Offered extends Tasks & { close: unknown }>(
  script: URL,
  workerData: unknown,
  endMessage?: string,
  onFailure?: (error: Error) => void,
) {
  const worker = new Worker(script, { workerData });
  const ended = once(worker, 'exit').catch(() => undefined);
  const ask = connectThread<Offered>(worker, endMessage, onFailure);
  return {
    ask,
    async stop(): Promise<void> {
      ask('close' as never, ...([] as never)).catch(() => {}); // the thread ends instead of answering
      await ended;
    },
  };
}
