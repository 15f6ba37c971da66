/*
 * Connects the window's schedule requests to the schedule service. Creating and updating go
 * through a wrapper that turns an error or a missing job into a result the window can show; the
 * other requests let an error pass on to their caller. Registering also subscribes to skill
 * renames, so that jobs follow the new name.
 */
import { FAILURES, textOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { JobEditResult, ScheduleJob } from '../../shared/types/schedule';
import { messageOf } from '../../shared/values';
import { handle } from '../ipc/handle';
import { onSkillRenamed } from '../skills/skill-service';
import { scheduleService } from './schedule-service';
import { previewRunsForJob } from './timing-rules';

export function registerScheduleHandlers(): void {
  handle(IPC_CHANNELS.SCHEDULE_LIST, () => scheduleService.listJobs());
  handle(IPC_CHANNELS.SCHEDULE_GET, (id) => scheduleService.getJob(id) ?? null);
  // A payload with an id is a job to be put back, as after a deletion; one without is a new job.
  handle(IPC_CHANNELS.SCHEDULE_CREATE, (payload) =>
    tryEdit(() =>
      'id' in payload ? scheduleService.restoreJob(payload) : scheduleService.createJob(payload),
    ),
  );
  handle(IPC_CHANNELS.SCHEDULE_UPDATE, (id, fields) => tryEdit(() => scheduleService.updateJob(id, fields)));
  handle(IPC_CHANNELS.SCHEDULE_DELETE, (id) => scheduleService.deleteJob(id));
  handle(IPC_CHANNELS.SCHEDULE_PAUSE, (id) => scheduleService.pauseJob(id) ?? null);
  handle(IPC_CHANNELS.SCHEDULE_RESUME, (id) => scheduleService.resumeJob(id) ?? null);
  handle(IPC_CHANNELS.SCHEDULE_TOGGLE_ENABLED, (enabled) => {
    scheduleService.toggleEnabled(enabled);
    return { enabled: scheduleService.isEnabled() };
  });
  handle(IPC_CHANNELS.SCHEDULE_PREVIEW_RUNS, (id, count) =>
    previewRunsForJob(scheduleService.getJob(id), count, Date.now()),
  );
  onSkillRenamed((oldName, newName) => scheduleService.renameSkill(oldName, newName));
}

/**
 * An edit that returns undefined found no job, and is reported as a failure just like one that
 * throws.
 */
function tryEdit(edit: () => ScheduleJob | undefined): JobEditResult {
  try {
    const job = edit();
    return job ? { success: true, job } : { success: false, error: textOf(FAILURES.noJob) };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}
