import { toast } from 'sonner';

import { describeFailure } from '../../../../shared/describe-failure';
import { FAILURES, isFailure } from '../../../../shared/failures';
import type { ScheduleJob } from '../../../../shared/types/schedule';
import type { Language } from '../../../../shared/types/settings';
import { getLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { reportUnsaved } from '../../lib/report-unsaved';
import { Says } from '../desktop/toasts/Says';
import { formatTime } from './format-schedule';

const logger = createLogger('schedules');

const en = {
  finished: 'Scheduled task finished',
  stopped: 'Scheduled task stopped',
  failedAt: 'Scheduled task failed',
  missedAt: 'Missed while Marigrove was closed or the computer asleep',
  close: 'Close',
};
const zh: typeof en = {
  finished: '定时任务已完成',
  stopped: '定时任务已停止',
  failedAt: '定时任务失败',
  missedAt: 'Marigrove 关闭或电脑休眠期间错过的任务',
  close: '关闭',
};
const TEXT = { en, zh };

/**
 * Shows a toast for each run, unless its job is to be silent: then the event is not sent. Tells what has failed or was
 * missed, too, at the start and after the computer has slept. Returns the unsubscribe function.
 */
export function announceRuns(): () => void {
  const tellMarked = () => {
    tellMarkedJobs().catch((error: unknown) => logger.error('The tasks could not be read:', error));
  };
  tellMarked();
  const stopTelling = window.internal.onScheduledJobsChanged(tellMarked);
  const stopAnnouncing = window.api.onScheduleExecutionResult(({ name, summary, success }) => {
    const { finished, stopped } = TEXT[getLanguage()];
    if (success) toast.success(name, { description: finished });
    else if (isFailure(summary, FAILURES.jobStopped)) toast.info(name, { description: stopped });
  });
  return () => {
    stopTelling();
    stopAnnouncing();
  };
}

async function tellMarkedJobs(): Promise<void> {
  const jobs = (await window.api.scheduleList()).filter(({ notify }) => notify !== false);
  tell('missedAt', jobs);
  tell('failedAt', jobs);
}

/** The toast stays until the person closes it, and comes back with the next page or the next start until then. */
function tell(mark: 'missedAt' | 'failedAt', jobs: ScheduleJob[]): void {
  const marked = jobs.filter((job) => job[mark] !== undefined);
  if (marked.length === 0) {
    // Only a wrong clock made it look missed, or it has got a new time.
    if (mark === 'missedAt') toast.dismiss(mark);
    return;
  }
  const forget = () => {
    const changes = marked.map(({ id }) => window.api.scheduleUpdate(id, { [mark]: undefined }));
    Promise.all(changes).catch(reportUnsaved);
  };
  const describe = (job: ScheduleJob, language: Language) => {
    const line = `${job.name} (${formatTime(job[mark], language, '')})`;
    const reason = mark === 'failedAt' && job.lastResult?.error;
    return reason ? `${line}\n${describeFailure(reason, language)}` : line;
  };
  const show = mark === 'missedAt' ? toast.warning : toast.error;
  show(<Says say={(language) => TEXT[language][mark]} />, {
    id: mark, // replaces the notice that still stands
    description: <Says say={(language) => marked.map((job) => describe(job, language)).join('\n')} />,
    duration: Infinity,
    action: { label: <Says say={(language) => TEXT[language].close} />, onClick: forget },
    onDismiss: forget,
  });
}
