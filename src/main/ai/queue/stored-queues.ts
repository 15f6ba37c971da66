/*
 * Keeps the queues of all conversations in one file and lets only well-formed ones back in.
 */
import { isRecord } from '../../../shared/values';
import { ownFile } from '../../own-file';
import type { SendQueue, SendQueues } from './send-queues';

/** Queued messages outlive the program, too: they exist nowhere else. */
const file = ownFile('queued-messages.json', 'Queued messages');

export const writeSendQueues = (queues: SendQueues): void => file.write(queues);

/**
 * Wait for this before telling anyone that a message is stored.
 */
export const whenQueuesWritten = (): Promise<void> => file.whenWritten();

/**
 * A malformed queue is skipped without losing those of other conversations.
 */
export const readSendQueues = (): SendQueues =>
  Object.fromEntries(Object.entries(file.read()).filter(isQueue));

const isQueue = (entry: [id: string, queue: unknown]): entry is [string, SendQueue] => {
  const [id, queue] = entry;
  if (!isRecord(queue) || !isRecord(queue.model) || !Array.isArray(queue.items)) return false;
  const isItem = (item: unknown) =>
    isRecord(item) &&
    item.conversationId === id &&
    typeof item.text === 'string' &&
    Array.isArray(item.toolNames);
  // An empty queue is refused, as the rest of the code relies on a first item; one bad item
  // rejects its whole queue.
  return queue.items.length > 0 && queue.items.every(isItem);
};
