import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { readUtf8Sync, setAside, writeFileAtomic } from '../../../platform/files';
import { createTaskQueue } from '../../../shared/task-queue';
import { isRecord, parseRecord, tryTo } from '../../../shared/values';
import { appFolders } from '../../app-folders';
import { log } from '../../logging/logger';
import type { SendQueue, SendQueues } from './send-queues';

/** Queued messages outlive the program, too: they exist nowhere else. */
const file = () => join(appFolders().data, 'queued-messages.json');
const logger = log.scope('send-queue');
const enqueueWrite = createTaskQueue();

export function writeSendQueues(queues: SendQueues): void {
  const write = () => writeFileAtomic(file(), JSON.stringify(queues), { mode: 0o600 });
  enqueueWrite(write).catch((error) => logger.error('Queued messages are not saved:', error));
}

export const whenQueuesWritten = (): Promise<void> => enqueueWrite(() => {});

export function readSendQueues(): SendQueues {
  if (!existsSync(file())) return {};
  const stored = parseRecord(tryTo(() => readUtf8Sync(file())) ?? '');
  if (!stored) logger.error(`Queued messages cannot be read, kept as ${setAside(file())}`);
  return Object.fromEntries(Object.entries(stored ?? {}).filter(isQueue));
}

const isQueue = (entry: [id: string, queue: unknown]): entry is [string, SendQueue] => {
  const [id, queue] = entry;
  if (!isRecord(queue) || !isRecord(queue.model) || !Array.isArray(queue.items)) return false;
  const isItem = (item: unknown) =>
    isRecord(item) &&
    item.conversationId === id &&
    typeof item.text === 'string' &&
    Array.isArray(item.toolNames);
  return queue.items.length > 0 && queue.items.every(isItem);
};
