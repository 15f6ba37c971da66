import { toast } from 'sonner';

import type { ScheduleJob } from '../../../../shared/types/schedule';
import type { Language } from '../../../../shared/types/settings';
import { reportUnsaved } from '../../lib/report-unsaved';
import { SCHEDULE_TEXT } from './schedule-texts';

const UNDO_TIME_MS = 10_000;

/** Shows that a job was deleted. Nothing asks before, and its prompt may have taken long to write. */
export function offerUndo(job: ScheduleJob, language: Language, onRestored: () => Promise<void>): void {
  const { deleted, undo } = SCHEDULE_TEXT[language];
  const restore = async () => {
    const answer = await window.api.scheduleCreate(job);
    if (!answer.success) throw new Error(answer.error);
    await onRestored();
  };
  const action = { label: undo, onClick: () => void restore().catch(reportUnsaved) };
  toast.success(deleted, { description: job.name, action, duration: UNDO_TIME_MS });
}
