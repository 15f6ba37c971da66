import { toast } from 'sonner';

import { describeFailure } from '../../../../shared/describe-failure';
import type { Language } from '../../../../shared/types/settings';
import { getLanguage } from '../../lib/language';
import { reportUnsaved } from '../../lib/report-unsaved';
import { Says } from '../desktop/toasts/Says';
import { formatTime } from './format-schedule';

const en = {
  finished: 'Scheduled task finished',
  failed: 'Scheduled task failed',
  missed: 'Missed, because Marigrove was not running',
  close: 'Close',
};
const zh: typeof en = {
  finished: '定时任务已完成',
  failed: '定时任务失败',
  missed: 'Marigrove 未运行，错过了这些任务',
  close: '关闭',
};
const TEXT = { en, zh };

/**
 * Shows a toast for each run, unless its job is to be silent: then the event is not sent. Begins with the runs that were
 * missed while the program was closed. Returns the unsubscribe function.
 */
export function announceRuns(): () => void {
  tellMissedRuns().catch(reportUnsaved);
  return window.api.onScheduleExecutionResult(({ name, summary, success }) => {
    const language = getLanguage();
    const { finished, failed } = TEXT[language];
    if (success) toast.success(name, { description: finished });
    else toast.error(name, { description: `${failed}\n${describeFailure(summary, language)}` });
  });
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
    description: <Says say={list} />,
    duration: Infinity,
    action: { label: <Says say={(language) => TEXT[language].close} />, onClick: forget },
    onDismiss: forget,
  });
}
