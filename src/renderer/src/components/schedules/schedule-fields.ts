import type { DraftName } from '../../../../shared/drafts';
import type { CreateJobPayload, JobSchedule, ScheduleJob } from '../../../../shared/types/schedule';
import { readCount } from '../../lib/read-count';

const MINUTE_MS = 60_000;
const DAILY_AT_9 = '0 9 * * *';

/** What the form holds, as the person typed it; times are local, like "2025-03-01T09:30". */
export interface ScheduleFields {
  name: string;
  kind: JobSchedule['kind'];
  cron: string;
  everyMinutes: string;
  at: string;
  prompt: string;
  /** Empty for the default model. */
  modelId: string;
  writeToFile: boolean;
  notify: boolean;
  skillIds: string[];
  startAt: string;
}

/** Of the unsaved form for this job, or for a new one. */
export const draftName = (job?: ScheduleJob): DraftName => `task:${job?.id ?? 'new'}`;

export type FieldError =
  | 'nameRequired'
  | 'promptRequired'
  | 'cronInvalid'
  | 'intervalMin'
  | 'timeMustBeFuture';

export function toFields(job?: ScheduleJob): ScheduleFields {
  const schedule = job?.schedule;
  return {
    name: job?.name ?? '',
    kind: schedule?.kind ?? 'cron',
    cron: (schedule?.kind === 'cron' && schedule.expr) || DAILY_AT_9,
    everyMinutes: schedule?.kind === 'every' ? String(Math.floor(schedule.everyMs / MINUTE_MS)) : '60',
    at: schedule?.kind === 'at' ? toLocalTime(schedule.atMs) : '',
    prompt: job?.prompt ?? '',
    modelId: job?.modelId ?? '',
    writeToFile: job?.writeToFile ?? true,
    notify: job?.notify ?? true,
    skillIds: job?.skillIds ?? [],
    startAt: toLocalTime(job?.startAt),
  };
}

/**
 * The first error in the order of the form, or the job. The edited job gives what the form does not show: the seconds
 * of an interval, the time zone of a cron expression.
 */
export function readFields(
  fields: ScheduleFields,
  edited?: ScheduleJob,
  now = Date.now(),
): FieldError | CreateJobPayload {
  const name = fields.name.trim();
  const prompt = fields.prompt.trim();
  if (!name) return 'nameRequired';
  if (!prompt) return 'promptRequired';
  const schedule = readSchedule(fields, edited, now);
  if (typeof schedule === 'string') return schedule;
  const { modelId, skillIds, startAt, writeToFile, notify } = fields;
  return {
    name,
    schedule,
    prompt,
    // Always present: an update clears a field that is given as undefined, and keeps one that is left out.
    modelId: modelId || undefined,
    skillIds: skillIds.length > 0 ? skillIds : undefined,
    startAt: readStart(startAt, edited?.startAt),
    writeToFile,
    notify,
  };
}

function readStart(text: string, stored: number | undefined): number | undefined {
  if (text === toLocalTime(stored)) return stored;
  return text ? fromLocalTime(text) : undefined;
}

function readSchedule(
  { kind, cron, everyMinutes, at }: ScheduleFields,
  edited: ScheduleJob | undefined,
  now: number,
): FieldError | JobSchedule {
  const stored = edited?.schedule.kind === kind ? edited.schedule : undefined;
  if (kind === 'cron') return cron.trim() ? { ...stored, kind, expr: cron.trim() } : 'cronInvalid';
  if (kind === 'every') {
    if (stored && everyMinutes === toFields(edited).everyMinutes) return stored;
    const minutes = readCount(everyMinutes);
    return minutes ? { kind, everyMs: minutes * MINUTE_MS } : 'intervalMin';
  }
  const atMs = fromLocalTime(at);
  return atMs > now ? { kind, atMs } : 'timeMustBeFuture';
}

/** A text without a time zone is read as local time. */
const fromLocalTime = (text: string): number => new Date(text).getTime();

function toLocalTime(ms: number | undefined): string {
  if (!ms) return '';
  const offsetMs = new Date(ms).getTimezoneOffset() * MINUTE_MS;
  return new Date(ms - offsetMs).toISOString().slice(0, 'YYYY-MM-DDThh:mm'.length);
}
