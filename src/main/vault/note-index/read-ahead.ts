import { Worker } from 'node:worker_threads';

import { connectThread, prefetch } from '../../../platform/threads';
import type { LongList, ReadAheadTasks } from './read-ahead-worker';
import { scriptUrl } from './read-ahead-worker?worker-file';
import type { NoteBatch } from './read-in-batches';

/**
 * Prefetching: yields the same batches as `readInBatches`, but reads the next one in a worker thread while the caller
 * is still processing the current one.
 */
export async function* readAhead(vaultPath: string, paths: string[]): AsyncGenerator<NoteBatch> {
  const thread = new Worker(scriptUrl, { workerData: { vaultPath, paths } satisfies LongList });
  const ask = connectThread<ReadAheadTasks>(thread);
  try {
    yield* prefetch(() => ask('nextBatch'));
  } finally {
    await thread.terminate();
  }
}
