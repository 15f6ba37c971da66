import { toast } from 'sonner';

import { getLanguage } from '../../lib/language';

const TEXT = { en: 'Scheduled task finished', zh: '定时任务已完成' };

/**
 * Shows a toast for each successful run, unless its job is to be silent: then the event is not sent. Returns the
 * unsubscribe function.
 */
export const announceRuns = (): (() => void) =>
  window.api.onScheduleExecutionResult(({ name }) => {
    toast.success(name, { description: TEXT[getLanguage()] });
  });
