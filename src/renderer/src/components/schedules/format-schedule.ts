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

export function statusLabel(status: ScheduleJob['status'], language: Language): string {
  const text = SCHEDULE_TEXT[language];
  return { active: text.statusActive, paused: text.statusPaused, done: text.statusDone }[status];
}

export const STATUS_TONE = { active: 'success', paused: 'warning', done: 'neutral' } as const;
