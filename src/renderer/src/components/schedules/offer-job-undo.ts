import type { ScheduleJob } from '../../../../shared/types/schedule';
import type { Language } from '../../../../shared/types/settings';
import { offerUndo } from '../../lib/offer-undo';
import { SCHEDULE_TEXT } from './schedule-texts';

/** Shows that a job was deleted, whose prompt may have taken long to write. */
export function offerJobUndo(job: ScheduleJob, language: Language, onRestored: () => Promise<void>): void {
  offerUndo(SCHEDULE_TEXT[language].deleted, job.name, async () => {
    const answer = await window.api.scheduleCreate(job);
    if (!answer.success) throw new Error(answer.error);
    await onRestored();
  });
}
