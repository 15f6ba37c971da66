import { parentPort, workerData } from 'node:worker_threads';

import { readInBatches } from './read-in-batches';

/** Reads the next notes of a long list while another thread writes the last ones into the index. */
export interface LongList {
  vaultPath: string;
  paths: string[];
}

const { vaultPath, paths } = workerData as LongList;
const batches = readInBatches(vaultPath, paths);
parentPort?.on('message', () => parentPort?.postMessage(batches.next().value));
