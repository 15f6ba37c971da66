import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import type { LongList } from './read-ahead-worker';
import { scriptUrl } from './read-ahead-worker?worker-file';
import type { NoteBatch } from './read-in-batches';

/** The same batches as from `readInBatches`, each read while its caller is still busy with the one before. */
export async function* readAhead(vaultPath: string, paths: string[]): AsyncGenerator<NoteBatch> {
  const thread = new Worker(scriptUrl, { workerData: { vaultPath, paths } satisfies LongList });
  const askForNext = async (): Promise<NoteBatch | undefined> => {
    const answer = once(thread, 'message');
    thread.postMessage('next');
    return (await answer)[0];
  };
  try {
    let next = askForNext();
    for (let batch = await next; batch; batch = await next) {
      next = askForNext();
      yield batch;
    }
  } finally {
    await thread.terminate();
  }
}
