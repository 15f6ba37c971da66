import type { QueuedSend, QueueModel } from '../../../shared/internal-channels';

export interface SendQueue {
  /** Never empty. */
  items: QueuedSend[];
  /** The model that the person had selected at their last change of this queue. */
  model: QueueModel;
  /** Paused after a failed answer, because the next message would probably fail, too. */
  isPaused?: boolean;
  /** The first item is sent next, even when the queue is paused: the person asked for it. */
  isUrgent?: boolean;
}

/** Queued messages by conversation id. */
export type SendQueues = Readonly<Record<string, SendQueue>>;

/** Adds a message to the end of the queue and resumes a paused queue. */
export const enqueue = (queues: SendQueues, item: QueuedSend, model: QueueModel): SendQueues => {
  const { items = [] } = queues[item.conversationId] ?? {};
  return put(queues, item.conversationId, { items: [...items, item], model });
};

/** Moves a message to the front of the queue; one that was urgent before comes second. */
export function sendNext(queues: SendQueues, item: QueuedSend, model: QueueModel): SendQueues {
  const queue = queues[item.conversationId];
  // Race condition: the message may have been sent just before the person asked for it.
  if (!queue?.items.some(({ id }) => id === item.id)) return queues;
  const others = queue.items.filter(({ id }) => id !== item.id);
  return put(queues, item.conversationId, { ...queue, items: [item, ...others], model, isUrgent: true });
}

/** Puts a message back that has left the queue, as the first one. */
export function putBack(queues: SendQueues, item: QueuedSend, model: QueueModel): SendQueues {
  const queue = queues[item.conversationId] ?? { items: [], model };
  return put(queues, item.conversationId, { ...queue, items: [item, ...queue.items] });
}

export function remove(queues: SendQueues, conversationId: string, id: string): SendQueues {
  const queue = queues[conversationId];
  if (!queue) return queues;
  return put(queues, conversationId, {
    ...queue,
    items: queue.items.filter((item) => item.id !== id),
    isUrgent: queue.isUrgent && queue.items[0]?.id !== id,
  });
}

export function drop(queues: SendQueues, conversationId: string): SendQueues {
  const { [conversationId]: dropped, ...others } = queues;
  return dropped ? others : queues;
}

export function pause(queues: SendQueues, conversationId: string): SendQueues {
  const queue = queues[conversationId];
  return queue && !queue.isPaused ? put(queues, conversationId, { ...queue, isPaused: true }) : queues;
}

/** The next message to send once the conversation is idle. */
export function findDue(queues: SendQueues, conversationId: string): QueuedSend | undefined {
  const queue = queues[conversationId];
  return queue && (queue.isUrgent || !queue.isPaused) ? queue.items[0] : undefined;
}

const put = (queues: SendQueues, conversationId: string, queue: SendQueue): SendQueues =>
  queue.items.length > 0 ? { ...queues, [conversationId]: queue } : drop(queues, conversationId);
