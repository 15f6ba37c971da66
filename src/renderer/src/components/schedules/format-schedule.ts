import { FAILURES, isFailure } from '../../../../shared/failures';
import type { JobSchedule, ScheduleJob } from '../../../../shared/types/schedule';
import type { Language, ModelConfig, ProviderConfig } from '../../../../shared/types/settings';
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

/** With its provider, who reads what the job sends: a diary may be meant for a model at home. */
export const nameModel = ({ name, providerId }: ModelConfig, providers: ProviderConfig[]): string =>
  [name, providers.find(({ id }) => id === providerId)?.name].filter(Boolean).join(' · ');

/** A job that is paused, switched off or done keeps the time of a run that will not come. */
export const formatNextRun = (job: ScheduleJob, isEnabled: boolean, language: Language): string =>
  isDue(job, isEnabled)
    ? SCHEDULE_TEXT[language].now
    : formatTime(nextRunOf(job, isEnabled), language, SCHEDULE_TEXT[language].none);

/** Whether it runs, or waits for its turn or its model. */
export const isDue = (job: ScheduleJob, isEnabled: boolean, now = Date.now()): boolean =>
  job.isRunning === true || (nextRunOf(job, isEnabled) ?? now + 1) <= now;

export const nextRunOf = ({ status, nextRunAt }: ScheduleJob, isEnabled: boolean): number | undefined =>
  status === 'active' && isEnabled ? nextRunAt : undefined;

type ShownStatus = ScheduleJob['status'] | 'running' | 'off' | 'missed' | 'failed' | 'stopped';

/** How the last run ended, if it did not finish its work. */
export function brokenOff({ lastResult }: ScheduleJob): 'failed' | 'stopped' | undefined {
  if (lastResult?.success !== false) return undefined;
  return isFailure(lastResult.error, FAILURES.jobStopped) ? 'stopped' : 'failed';
}

/**
 * `isEnabled` tells whether jobs run at all. A one-time job also ends without a run: when its time has passed for too long,
 * or while it was paused.
 */
export function statusOf(job: ScheduleJob, isEnabled: boolean, now = Date.now()): ShownStatus {
  const { status, schedule, lastRunAt } = job;
  if (job.isRunning) return 'running'; // a pause only holds back the next run
  if (status === 'active' && !isEnabled) return 'off';
  if (status !== 'done' || schedule.kind !== 'at') return status;
  const hasRun = lastRunAt !== undefined && (lastRunAt >= schedule.atMs || schedule.atMs > now);
  if (!hasRun) return 'missed';
  return brokenOff(job) ?? 'done';
}

export function statusLabel(status: ShownStatus, language: Language): string {
  const text = SCHEDULE_TEXT[language];
  return {
    active: text.statusActive,
    running: text.statusRunning,
    off: text.statusOff,
    paused: text.statusPaused,
    done: text.statusDone,
    missed: text.statusMissed,
    failed: text.failed,
    stopped: text.statusStopped,
  }[status];
}

export const STATUS_TONE = {
  active: 'success',
  running: 'info',
  off: 'warning',
  paused: 'warning',
  done: 'neutral',
  missed: 'destructive',
  failed: 'destructive',
  stopped: 'neutral',
} as const;
