import { toast } from 'sonner';

import { describeFailure } from '../../../../shared/describe-failure';
import type { Language } from '../../../../shared/types/settings';
import { getLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { reportUnsaved } from '../../lib/report-unsaved';
import { Says } from '../desktop/toasts/Says';
import { formatTime } from './format-schedule';

const logger = createLogger('schedules');

const en = {
  finished: 'Scheduled task finished',
  failed: 'Scheduled task failed',
  missed: 'Missed while Marigrove was closed or the computer asleep',
  close: 'Close',
};
const zh: typeof en = {
  finished: '定时任务已完成',
  failed: '定时任务失败',
  missed: 'Marigrove 关闭或电脑休眠期间错过的任务',
  close: '关闭',
};
const TEXT = { en, zh };

/**
 * Shows a toast for each run, unless its job is to be silent: then the event is not sent. Tells what was missed,
 * too, at the start and after the computer has slept. Returns the unsubscribe function.
 */
export function announceRuns(): () => void {
  const tellMissed = () => {
    tellMissedRuns().catch((error: unknown) => logger.error('Missed runs could not be read:', error));
  };
  tellMissed();
  const stopTelling = window.internal.onScheduledJobsChanged(tellMissed);
  const stopAnnouncing = window.api.onScheduleExecutionResult(({ name, summary, success }) => {
    const language = getLanguage();
    const { finished, failed } = TEXT[language];
    if (success) toast.success(name, { description: finished });
    else toast.error(name, { description: `${failed}\n${describeFailure(summary, language)}` });
  });
  return () => {
    stopTelling();
    stopAnnouncing();
  };
}

/** The toast stays until the person closes it, and comes back with the next page or the next start until then. */
async function tellMissedRuns(): Promise<void> {
  const jobs = await window.api.scheduleList();
  const missed = jobs.filter(({ missedAt, notify }) => missedAt !== undefined && notify !== false);
  if (missed.length === 0) return;
  const forget = () => {
    const changes = missed.map(({ id }) => window.api.scheduleUpdate(id, { missedAt: undefined }));
    Promise.all(changes).catch(reportUnsaved);
  };
  const list = (language: Language) =>
    missed.map(({ name, missedAt }) => `${name} (${formatTime(missedAt, language, '')})`).join('\n');
  toast.warning(<Says say={(language) => TEXT[language].missed} />, {
    id: 'missed-runs', // replaces the notice that still stands
    description: <Says say={list} />,
    duration: Infinity,
    action: { label: <Says say={(language) => TEXT[language].close} />, onClick: forget },
    onDismiss: forget,
  });
}
