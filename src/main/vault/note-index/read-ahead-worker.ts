import { workerData } from 'node:worker_threads';

import { answerRequests } from '../../../platform/threads';
import { type NoteBatch, readInBatches } from './read-in-batches';

/** Worker thread that reads the next batch of notes while another thread writes the previous one to the index. */
export interface LongList {
  vaultPath: string;
  paths: string[];
}

const { vaultPath, paths } = workerData as LongList;
const batches = readInBatches(vaultPath, paths);
const tasks = { nextBatch: (): NoteBatch | undefined => batches.next().value };
export type ReadAheadTasks = typeof tasks;
answerRequests(tasks);
