/*
 * Draws one scheduled job as a card with its status, schedule, last and next run, and the buttons
 * that its state allows. The badge follows a status computed from the job and the global switch,
 * while the buttons follow the status stored in the job. Times and schedules are worded for the
 * current language by the helpers below, of which describeSchedule is also exported. Actions go to
 * the parent through callbacks, mostly by id.
 */
import { Clock, Pause, Pencil, Play, Trash2 } from 'lucide-react';

import type { JobSchedule, ScheduleJob } from '../../../../../shared/types/schedule';
import type { Language } from '../../../../../shared/types/settings';
import { localeOf, useLanguage } from '../../../lib/language';
import { brokenOff, isDue, nextRunOf, STATUS_TONE, statusOf } from '../../schedules/format-schedule';
import { Badge } from '../../ui/Badge';
import { IconButton } from '../../ui/Button';
import { SCHEDULE_PANEL_TEXT } from './schedule-panel-texts';

const RESULT_TONE = { success: 'text-success', failed: 'text-destructive', stopped: '' };

interface JobCardProps {
  job: ScheduleJob;
  /** Whether jobs run at all. */
  isEnabled: boolean;
  onPause: (id: string) => void;
  onResume: (id: string) => void;
  onEdit: (job: ScheduleJob) => void;
  onDelete: (id: string) => void;
}

export function JobCard({ job, isEnabled, onPause, onResume, onEdit, onDelete }: JobCardProps) {
  const language = useLanguage();
  const text = SCHEDULE_PANEL_TEXT[language];
  const { id, name, status, schedule, lastRunAt, lastResult, runCount } = job;
  // May differ from the stored status: an active job shows as switched off while scheduling is
  // disabled, yet keeps its pause button, because the buttons test the stored value.
  const shownStatus = statusOf(job, isEnabled);
  // A job that was not broken off counts as a success, even one that has never run. That is
  // harmless only because the result is rendered just when lastResult exists.
  const result = brokenOff(job) ?? 'success';
  // Zero is treated like undefined, so a timestamp of 0 shows the fallback words and not a date in
  // 1970.
  const time = (ms: number | undefined, none: string) => (ms ? formatCardTime(ms, language) : none);
  return (
    <div className="ui-card flex flex-wrap items-center gap-x-3 gap-y-1 py-3 pr-2 pl-4">
      <div className="flex min-w-0 flex-[1_1_14rem] flex-col gap-1">
        <div className="flex items-center gap-2">
          <Clock className="size-4 shrink-0 text-muted-foreground" aria-hidden />
          <h4 className="min-w-0 truncate text-sm font-medium">{name}</h4>
          <Badge tone={STATUS_TONE[shownStatus]}>{text[shownStatus]}</Badge>
        </div>
        <p className="truncate font-mono text-xs text-muted-foreground">
          {describeSchedule(schedule, language)}
        </p>
        <p className="flex flex-wrap gap-x-4 text-xs text-muted-foreground">
          <span>
            {text.lastRun}: {time(lastRunAt, text.never)}
            {lastResult && <span className={RESULT_TONE[result]}>{` (${text[result]})`}</span>}
          </span>
          {status === 'active' && !isDue(job, isEnabled) && (
            <span>
              {text.nextRun}: {time(nextRunOf(job, isEnabled), text.none)}
            </span>
          )}
          <span>{text.runs(runCount)}</span>
        </p>
      </div>
      <div className="ml-auto flex">
        {status === 'active' && (
          <IconButton label={text.pause} onClick={() => onPause(id)}>
            <Pause />
          </IconButton>
        )}
        {status === 'paused' && (
          <IconButton label={text.resume} onClick={() => onResume(id)}>
            <Play />
          </IconButton>
        )}
        {status !== 'done' && (
          <IconButton label={text.edit} onClick={() => onEdit(job)}>
            <Pencil />
          </IconButton>
        )}
        <IconButton label={text.delete} className="text-destructive" onClick={() => onDelete(id)}>
          <Trash2 />
        </IconButton>
      </div>
    </div>
  );
}

/**
 * Cron expressions are shown as written and not translated, so they read the same in both
 * languages. A one-time schedule becomes a local date and time, and what remains is an interval,
 * where the Chinese units carry their own leading space.
 */
export function describeSchedule(schedule: JobSchedule, language: Language): string {
  if (schedule.kind === 'cron') return schedule.expr;
  if (schedule.kind === 'at') return new Date(schedule.atMs).toLocaleString(localeOf(language));
  return language === 'zh'
    ? `每 ${formatInterval(schedule.everyMs, ' 小时', ' 分钟')}`
    : `Every ${formatInterval(schedule.everyMs, 'h', 'm')}`;
}

/**
 * Rounds down to whole minutes, then splits off the hours: 90 minutes gives 1 and 30, so "1h 30m".
 */
function formatInterval(ms: number, hour: string, minute: string): string {
  const minutes = Math.floor(ms / 60_000);
  const hours = Math.floor(minutes / 60);
  // Zero minutes are dropped when there are hours, so 120 minutes reads "2h". Without hours they
  // stay, so 30 seconds reads "0m" and the text is never empty. The parts left out are false,
  // which the filter removes.
  const parts = [hours > 0 && hours + hour, (minutes % 60 > 0 || hours === 0) && (minutes % 60) + minute];
  return parts.filter(Boolean).join(' ');
}

const formatCardTime = (ms: number, language: Language): string =>
  new Date(ms).toLocaleString(localeOf(language), {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
