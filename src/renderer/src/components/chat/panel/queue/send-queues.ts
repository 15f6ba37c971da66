import type { ChatStatus } from '../../../../../../shared/types/chat';
import type { QueuedSend } from '../../input/QueuedSendPanel';

interface SendQueue {
  /** Never empty. */
  items: QueuedSend[];
  /** Paused after a failed answer, because the next message would probably fail, too. */
  isPaused?: boolean;
  /** The first item is sent next, even when the queue is paused: the person asked for it. */
  isUrgent?: boolean;
}

/** Queued messages by conversation id. */
export type SendQueues = Readonly<Record<string, SendQueue>>;

/** Adds a message to the end of the queue and resumes a paused queue. */
export const enqueue = (queues: SendQueues, item: QueuedSend): SendQueues =>
  put(queues, item.conversationId, { items: [...itemsOf(queues, item.conversationId), item] });

/** Moves a message to the front of the queue; one that was urgent before comes second. */
export const sendNext = (queues: SendQueues, item: QueuedSend): SendQueues =>
  put(queues, item.conversationId, {
    ...queues[item.conversationId],
    items: [item, ...itemsOf(queues, item.conversationId).filter(({ id }) => id !== item.id)],
    isUrgent: true,
  });

export function remove(queues: SendQueues, conversationId: string, id: string): SendQueues {
  const queue = queues[conversationId];
  if (!queue) return queues;
  return put(queues, conversationId, {
    ...queue,
    items: queue.items.filter((item) => item.id !== id),
    isUrgent: queue.isUrgent && queue.items[0]?.id !== id,
  });
}

export function pause(queues: SendQueues, conversationId: string): SendQueues {
  const queue = queues[conversationId];
  return queue && !queue.isPaused ? put(queues, conversationId, { ...queue, isPaused: true }) : queues;
}

/** The next message to send, if the conversation is idle; an aborted answer has to end first, too. */
export function findDue(
  queues: SendQueues,
  conversationId: string,
  { status, hasPendingRun }: { status: ChatStatus; hasPendingRun: boolean },
): QueuedSend | undefined {
  const queue = queues[conversationId];
  if (!queue || hasPendingRun) return undefined;
  const mayGo = queue.isUrgent
    ? status === 'ready' || status === 'error'
    : status === 'ready' && !queue.isPaused;
  return mayGo ? queue.items[0] : undefined;
}

const NONE: QueuedSend[] = [];
export const itemsOf = (queues: SendQueues, conversationId: string | null): QueuedSend[] =>
  (conversationId !== null && queues[conversationId]?.items) || NONE;

function put(queues: SendQueues, conversationId: string, queue: SendQueue): SendQueues {
  const { [conversationId]: _before, ...others } = queues;
  return queue.items.length > 0 ? { ...others, [conversationId]: queue } : others;
}
