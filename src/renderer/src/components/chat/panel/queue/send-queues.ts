import type { ChatStatus } from '../../../../../../shared/types/chat';
import type { QueuedSend } from '../../input/QueuedSendPanel';

interface SendQueue {
  /** Never empty. */
  items: QueuedSend[];
  /** An answer has failed, and the next message might fare no better. */
  isPaused?: boolean;
  /** The person wants the first one to go next, paused or not. */
  isUrgent?: boolean;
}

/** What waits in each conversation. */
export type SendQueues = Readonly<Record<string, SendQueue>>;

/** Also lifts the pause: who writes on wants to go on. */
export const enqueue = (queues: SendQueues, item: QueuedSend): SendQueues =>
  put(queues, item.conversationId, { items: [...itemsOf(queues, item.conversationId), item] });

/** What was to go next goes right after this one. */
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

/** The message whose turn has come, if the conversation is free for it: also a stopped answer has to end first. */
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
