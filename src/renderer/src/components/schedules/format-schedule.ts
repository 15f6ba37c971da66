import type { JobSchedule, ScheduleJob } from '../../../../shared/types/schedule';
import type { Language } from '../../../../shared/types/settings';
import { localeOf } from '../../lib/language';
import { SCHEDULE_TEXT } from './schedule-texts';

export function formatSchedule(schedule: JobSchedule, language: Language): string {
  if (schedule.kind === 'cron') return `cron ${schedule.expr}`;
  if (schedule.kind === 'at') return new Date(schedule.atMs).toLocaleString(localeOf(language));
  const minutes = Math.round(schedule.everyMs / 60_000);
  return language === 'zh' ? `每 ${minutes} 分钟` : `every ${minutes} min`;
}

export const formatTime = (ms: number | undefined, language: Language, never: string): string =>
  ms ? new Date(ms).toLocaleString(localeOf(language)) : never;

/** A job that is paused or done keeps the time of a run that will not come. */
export const formatNextRun = ({ status, nextRunAt }: ScheduleJob, language: Language): string =>
  formatTime(status === 'active' ? nextRunAt : undefined, language, SCHEDULE_TEXT[language].never);

type ShownStatus = ScheduleJob['status'] | 'missed';

/** A one-time job also ends without a run: when its time has passed for too long, or while it was paused. */
export function statusOf({ status, schedule, lastRunAt }: ScheduleJob, now = Date.now()): ShownStatus {
  if (status !== 'done' || schedule.kind !== 'at') return status;
  const hasRun = lastRunAt !== undefined && (lastRunAt >= schedule.atMs || schedule.atMs > now);
  return hasRun ? 'done' : 'missed';
}

export function statusLabel(status: ShownStatus, language: Language): string {
  const { statusActive, statusPaused, statusDone, statusMissed } = SCHEDULE_TEXT[language];
  return { active: statusActive, paused: statusPaused, done: statusDone, missed: statusMissed }[status];
}

export const STATUS_TONE = {
  active: 'success',
  paused: 'warning',
  done: 'neutral',
  missed: 'destructive',
} as const;
