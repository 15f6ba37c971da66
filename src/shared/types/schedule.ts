/** When a job runs; times are epoch milliseconds. */
export type JobSchedule =
  | { kind: 'at'; atMs: number }
  | { kind: 'every'; everyMs: number }
  | { kind: 'cron'; expr: string; tz?: string };

export interface ExecutionResult {
  jobId: string;
  startedAt: number;
  finishedAt: number;
  success: boolean;
  output?: string;
  error?: string;
}

export interface ScheduleJob {
  id: string;
  name: string;
  schedule: JobSchedule;
  /** "done" is the end state of a one-time job. */
  status: 'active' | 'paused' | 'done';
  prompt: string;
  /** Absent or empty means every enabled skill. */
  skillIds?: string[];
  startAt?: number;
  /** Matches a model's `id` or its endpoint name; absent means the default model. */
  modelId?: string;
  writeToFile?: boolean;
  notify?: boolean;
  lastRunAt?: number;
  nextRunAt?: number;
  /** When it was due while the program was closed or the computer slept, until the person has closed the notice of it. */
  missedAt?: number;
  /** When it failed, until the person has closed the notice of it or a later run has succeeded. */
  failedAt?: number;
  lastResult?: ExecutionResult;
  /** Only told to the window, never stored. */
  isRunning?: true;
  runCount: number;
  createdAt: number;
  updatedAt: number;
}

export interface ScheduleStore {
  enabled: boolean;
  jobs: ScheduleJob[];
}

export type CreateJobPayload = Pick<
  ScheduleJob,
  'name' | 'schedule' | 'prompt' | 'skillIds' | 'startAt' | 'modelId' | 'writeToFile' | 'notify'
>;

export type JobEditResult = { success: true; job: ScheduleJob } | { success: false; error: string };

export interface ScheduleExecutionEvent {
  jobId: string;
  name: string;
  /** "completed", or why the run has failed; at most 500 characters. */
  summary: string;
  success: boolean;
}

export const DEFAULT_SCHEDULE_STORE: ScheduleStore = { enabled: true, jobs: [] };

/** The longest delay that one timer can be given. */
export const MAX_TIMEOUT_MS = 2 ** 31 - 1;
/** A job that still runs after this time counts as stuck and is given up. */
export const STUCK_RUN_MS = 2 * 60 * 60 * 1000;
/** The shortest interval of an "every" schedule. */
export const MIN_EVERY_MS = 60 * 1000;
