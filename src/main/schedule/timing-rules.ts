import { Cron } from 'croner';

import { FAILURES, errorOf } from '../../shared/failures';
import { MIN_EVERY_MS, type JobSchedule, type ScheduleJob } from '../../shared/types/schedule';
import { tryTo } from '../../shared/values';
import { followTimeZone } from '../local-day';

const MIN = 60_000;
const HOUR = 60 * MIN;

/** The first due time from now on; undefined when there is none or the cron expression cannot be used. */
export function computeNextRunAt(now: number, schedule: JobSchedule, startAt = 0): number | undefined {
  const from = Math.max(now, startAt);
  if (schedule.kind === 'at') return schedule.atMs >= from ? schedule.atMs : undefined;
  if (schedule.kind === 'every') return from + schedule.everyMs;
  // Cron looks for a match after the given time, but a match at the start time itself counts too.
  const after = startAt > now ? startAt - 1 : now;
  return tryTo(() => parseCron(schedule.expr, schedule.tz).nextRun(new Date(after))?.getTime());
}

/**
 * Checks the due time of a waiting job against the clock, which may have been set back, or be in another time zone. An
 * interval keeps running while the program is closed, but never lasts longer than from now on.
 */
export function reviseNextRunAt(now: number, job: ScheduleJob): number | undefined {
  const { schedule, startAt, nextRunAt } = job;
  const next = computeNextRunAt(now, schedule, startAt);
  if (next === undefined || nextRunAt === undefined || nextRunAt <= now) return next;
  if (schedule.kind === 'every') return Math.min(nextRunAt, next);
  // If the job waits for the match after the next one, it has run at the next one before the clock was set back.
  const hasRun = schedule.kind === 'cron' && nextRunAt === computeNextRunAt(next, schedule, startAt);
  return hasRun ? nextRunAt : next;
}

/** How late a missed run may still be caught up. */
export function graceMsFor(schedule: JobSchedule): number {
  if (schedule.kind === 'every') return 5 * Math.max(schedule.everyMs, MIN);
  if (namesHour(schedule)) return 2 * HOUR;
  return isFixed(schedule, 0) ? 30 * MIN : 5 * MIN;
}

/** Whether a person counts on a time of the day, and not just on a run now and then. */
export const namesHour = (schedule: JobSchedule): boolean => schedule.kind === 'at' || isFixed(schedule, 1);

/** Of the fields of a cron expression the first is the minute, the second the hour. */
function isFixed(schedule: JobSchedule, place: number): boolean {
  const field = (schedule.kind === 'cron' && schedule.expr.trim().split(/\s+/)[place]) || '*';
  return field !== '*' && !field.includes('*/');
}

export const shouldSkipMissed = (now: number, nextRunAt: number, grace: number): boolean =>
  now - nextRunAt > grace;

/**
 * Whether a job has run, or was only created, after its due time, which has passed. So it is when the clock was days behind,
 * and the job waited for a time that was over. A run in the future was one while the clock was ahead.
 */
export const hasRunSince = (
  now: number,
  { nextRunAt = Infinity, createdAt, lastRunAt = createdAt }: ScheduleJob,
): boolean => nextRunAt <= lastRunAt && lastRunAt <= now;

/** Whether a job has to run now, on time or to catch up. */
export function isDue(now: number, job: ScheduleJob): boolean {
  const { schedule, startAt, nextRunAt = Infinity, createdAt, lastRunAt = createdAt } = job;
  if (nextRunAt > now) return false;
  const grace = graceMsFor(schedule);
  const hasRun = hasRunSince(now, job);
  if (!hasRun && !shouldSkipMissed(now, nextRunAt, grace)) return true;
  // On a Monday, the missed run of Saturday is too old, but that of this morning may not be.
  const after = Math.max(now - grace - 1, hasRun ? lastRunAt : 0);
  const latest = schedule.kind === 'cron' && computeNextRunAt(after, schedule, startAt);
  return typeof latest === 'number' && latest <= now;
}

export function previewNextRuns(
  schedule: JobSchedule,
  startAt: number | undefined,
  count: number,
  now: number,
): number[] {
  const runs: number[] = [];
  for (let from = now; runs.length < count;) {
    const next = computeNextRunAt(from, schedule, startAt);
    if (next === undefined) break;
    runs.push(next);
    if (schedule.kind === 'at') break;
    from = next;
  }
  return runs;
}

export const previewRunsForJob = (job: ScheduleJob | undefined, count: number, now: number): number[] =>
  job ? previewNextRuns(job.schedule, job.startAt, count, now) : [];

/** Throws when a person's schedule cannot be accepted. A missing number is refused too. */
export function validateSchedule(schedule: JobSchedule, now = Date.now()): void {
  if (schedule.kind === 'at' && !(schedule.atMs >= now)) {
    throw errorOf(FAILURES.timeIsPast);
  }
  if (schedule.kind === 'every' && !(schedule.everyMs >= MIN_EVERY_MS)) {
    throw errorOf(FAILURES.intervalTooShort, { n: MIN_EVERY_MS / 1000 });
  }
  if (schedule.kind === 'cron' && !tryTo(() => parseCron(schedule.expr))) {
    throw errorOf(FAILURES.invalidCron, { expression: schedule.expr });
  }
}

/** Five fields only: the library reads a sixth one as seconds, and "* * * * * *" would run an agent without pause. */
function parseCron(expr: string, timezone?: string): Cron {
  followTimeZone();
  return new Cron(expr, { mode: '5-part', timezone });
}

/** A duration for the log, like "1.5m". */
export function formatDelay(ms: number): string {
  if (ms < MIN) return `${Math.round(ms / 1000)}s`;
  if (ms < HOUR) return `${(ms / MIN).toFixed(1)}m`;
  if (ms < 24 * HOUR) return `${(ms / HOUR).toFixed(1)}h`;
  return `${(ms / (24 * HOUR)).toFixed(1)}d`;
}
