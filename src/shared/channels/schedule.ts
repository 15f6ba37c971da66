/*
 * Edits scheduled jobs, switches the scheduler on or off and reports each execution through an
 * event, since a run does not belong to a request.
 */
import { event, request } from '../channel';
import type { CreateJobPayload, JobEditResult, ScheduleExecutionEvent, ScheduleJob } from '../types/schedule';

/**
 * Create and update answer with a JobEditResult that has to be examined, whereas pause and resume
 * answer with the job or null. Update takes a partial job, so only the changed fields need to be
 * sent.
 */
export const SCHEDULE_CHANNELS = {
  SCHEDULE_LIST: request<[], ScheduleJob[]>('schedule:list'),
  SCHEDULE_GET: request<[id: string], ScheduleJob | null>('schedule:get'),
  /** Given a whole job, it takes the deletion of that job back. */
  SCHEDULE_CREATE: request<[payload: CreateJobPayload | ScheduleJob], JobEditResult>('schedule:create'),
  SCHEDULE_UPDATE: request<[id: string, payload: Partial<ScheduleJob>], JobEditResult>('schedule:update'),
  SCHEDULE_DELETE: request<[id: string], boolean>('schedule:delete'),
  SCHEDULE_PAUSE: request<[id: string], ScheduleJob | null>('schedule:pause'),
  SCHEDULE_RESUME: request<[id: string], ScheduleJob | null>('schedule:resume'),
  SCHEDULE_TOGGLE_ENABLED: request<[enabled: boolean], { enabled: boolean }>('schedule:toggle-enabled'),
  SCHEDULE_PREVIEW_RUNS: request<[jobId: string, count: number], number[]>('schedule:preview-runs'),

  SCHEDULE_EXECUTION_RESULT: event<ScheduleExecutionEvent>('schedule:execution-result'),
};
