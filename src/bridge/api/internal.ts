import {
  COMMAND_ENDED,
  ENQUEUE_SEND,
  FIND_MOVED_NOTE,
  KEEP_DRAFT,
  KEEP_QUESTION_OPEN,
  LANGUAGE_CHANGED,
  MEMORIES_CHANGED,
  PAGE_IS_LISTENING,
  PET_POINTER_AREAS,
  QUEUED_SEND_STARTED,
  READ_DRAFTS,
  REMOVE_QUEUED_SEND,
  SCHEDULED_JOBS_CHANGED,
  SEND_QUEUED_NOW,
  SEND_QUEUES_CHANGED,
} from '../../shared/internal-channels';
import type { Transport } from '../transport';

/** What only the program's own windows use: work that goes on without its page, and what a person has typed. */
export const createInternalApi = ({ on, request }: Transport) => ({
  /** Call it once, after all subscriptions of the page. */
  repeat: request(PAGE_IS_LISTENING),
  onQueuesChanged: on(SEND_QUEUES_CHANGED),
  onQueuedSendStarted: on(QUEUED_SEND_STARTED),
  enqueue: request(ENQUEUE_SEND),
  sendNow: request(SEND_QUEUED_NOW),
  remove: request(REMOVE_QUEUED_SEND),
  onLanguageChanged: on(LANGUAGE_CHANGED),
  onScheduledJobsChanged: on(SCHEDULED_JOBS_CHANGED),
  onCommandEnded: on(COMMAND_ENDED),
  onMemoriesChanged: on(MEMORIES_CHANGED),
  findMovedNote: request(FIND_MOVED_NOTE),
  readDrafts: request(READ_DRAFTS),
  keepDraft: request(KEEP_DRAFT),
  keepQuestionOpen: request(KEEP_QUESTION_OPEN),
  setPointerAreas: request(PET_POINTER_AREAS),
});

export type InternalApi = ReturnType<typeof createInternalApi>;
