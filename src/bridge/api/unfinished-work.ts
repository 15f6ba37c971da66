import {
  ENQUEUE_SEND,
  PAGE_IS_LISTENING,
  QUEUED_SEND_STARTED,
  REMOVE_QUEUED_SEND,
  SCHEDULED_JOBS_CHANGED,
  SEND_QUEUED_NOW,
  SEND_QUEUES_CHANGED,
} from '../../shared/unfinished-work';
import type { Transport } from '../transport';

/** Work that goes on without its page: queued messages, scheduled jobs, and what waits for a reply of the person. */
export const createUnfinishedWorkApi = ({ on, request }: Transport) => ({
  /** Call it once, after all subscriptions of the page. */
  repeat: request(PAGE_IS_LISTENING),
  onQueuesChanged: on(SEND_QUEUES_CHANGED),
  onQueuedSendStarted: on(QUEUED_SEND_STARTED),
  enqueue: request(ENQUEUE_SEND),
  sendNow: request(SEND_QUEUED_NOW),
  remove: request(REMOVE_QUEUED_SEND),
  onScheduledJobsChanged: on(SCHEDULED_JOBS_CHANGED),
});

export type UnfinishedWorkApi = ReturnType<typeof createUnfinishedWorkApi>;
