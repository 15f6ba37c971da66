/*
 * Renders the side list of scheduled jobs under a heading with an add button. The parent owns the
 * jobs and the selection: a click reports the id through onSelect, and the selectedJobId that
 * comes back marks the entry. A notice appears above the list while jobs are switched off, and
 * JobBadges shows the state of each job next to its name.
 */
import { CalendarClock, Clock, Plus } from 'lucide-react';
import type { ReactNode } from 'react';

import type { ScheduleJob } from '../../../../shared/types/schedule';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { Button } from '../ui/Button';
import { ViewHeading } from '../ui/ViewHeading';
import {
  brokenOff,
  formatNextRun,
  formatSchedule,
  STATUS_TONE,
  statusLabel,
  statusOf,
} from './format-schedule';
import { SCHEDULE_TEXT } from './schedule-texts';

interface JobListProps {
  jobs: ScheduleJob[];
  /** Whether jobs run at all. */
  isEnabled: boolean;
  /**
   * Holds back only the text for an empty list; jobs that are already there stay visible while
   * they are loaded again.
   */
  isLoading: boolean;
  /** Shown in place of the jobs when they could not be loaded. */
  failure: ReactNode;
  /**
   * With null no entry is marked: the comparison gives false, which becomes undefined, and React
   * then leaves aria-current out.
   */
  selectedJobId: string | null;
  onSelect: (id: string) => void;
  onAdd: () => void;
}

/**
 * Entries appear in the order of the jobs array; nothing is sorted here.
 */
export function JobList({
  jobs,
  isEnabled,
  isLoading,
  failure,
  selectedJobId,
  onSelect,
  onAdd,
}: JobListProps) {
  const language = useLanguage();
  const text = SCHEDULE_TEXT[language];
  return (
    <aside className="flex w-84 shrink-0 flex-col border-r bg-rail max-sm:w-full max-sm:group-data-open/schedules:hidden">
      <div className="px-4 pt-4 pb-3">
        <ViewHeading title={text.title} icon={<CalendarClock aria-hidden />} description={text.desc}>
          <Button size="sm" onClick={onAdd}>
            <Plus />
            {text.addTask}
          </Button>
        </ViewHeading>
      </div>
      {!isEnabled && <p className="px-4 pb-3 text-sm text-warning">{text.allOff}</p>}
      {failure}
      {jobs.length === 0 && !isLoading && (
        <p className="px-4 py-6 text-center text-sm text-faint">{text.empty}</p>
      )}
      {jobs.length > 0 && (
        <ul className="flex min-h-0 flex-1 flex-col gap-1 overflow-y-auto px-2 pb-3">
          {jobs.map((job) => (
            <li key={job.id}>
              <button
                type="button"
                data-job={job.id}
                aria-current={job.id === selectedJobId || undefined}
                onClick={() => onSelect(job.id)}
                className="ui-entry h-auto flex-col items-stretch gap-1 p-2 font-normal text-foreground"
              >
                <span className="flex items-center gap-2">
                  <span className="min-w-0 flex-1 truncate text-sm font-medium">{job.name}</span>
                  <JobBadges job={job} isEnabled={isEnabled} />
                </span>
                <span className="flex items-center gap-1.5 text-xs text-muted-foreground">
                  <Clock className="size-3 shrink-0" aria-hidden />
                  <span className="truncate">{formatSchedule(job.schedule, language)}</span>
                </span>
                <span className="truncate text-xs text-faint">
                  {text.nextRun}: {formatNextRun(job, isEnabled, language)}
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </aside>
  );
}

function JobBadges({ job, isEnabled }: { job: ScheduleJob; isEnabled: boolean }) {
  const language = useLanguage();
  // The status takes into account whether jobs run at all, while the ending below depends on the
  // job alone, so the two can differ.
  const status = statusOf(job, isEnabled);
  const ending = brokenOff(job);
  // The ending has a badge of its own only if it says something new. An ending of 'failed' beside
  // a status of 'missed' gives two badges, ending first; if both are the same, one badge is
  // enough.
  return (
    <>
      {ending && ending !== status && (
        <Badge tone={STATUS_TONE[ending]}>{statusLabel(ending, language)}</Badge>
      )}
      <Badge tone={STATUS_TONE[status]}>{statusLabel(status, language)}</Badge>
    </>
  );
}
