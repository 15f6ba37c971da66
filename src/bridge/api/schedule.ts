/*
 * Binds the schedule channels to a transport. Building the object sends nothing: `request` returns
 * a function for its channel, and a message goes out when the page calls that function. The event
 * entry takes a callback and returns its unsubscribe function.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createScheduleApi({ on, request }: Transport) {
  return {
    scheduleList: request(IPC_CHANNELS.SCHEDULE_LIST),
    scheduleGet: request(IPC_CHANNELS.SCHEDULE_GET),
    scheduleCreate: request(IPC_CHANNELS.SCHEDULE_CREATE),
    scheduleUpdate: request(IPC_CHANNELS.SCHEDULE_UPDATE),
    scheduleDelete: request(IPC_CHANNELS.SCHEDULE_DELETE),
    schedulePause: request(IPC_CHANNELS.SCHEDULE_PAUSE),
    scheduleResume: request(IPC_CHANNELS.SCHEDULE_RESUME),
    scheduleToggleEnabled: request(IPC_CHANNELS.SCHEDULE_TOGGLE_ENABLED),
    schedulePreviewRuns: request(IPC_CHANNELS.SCHEDULE_PREVIEW_RUNS),

    onScheduleExecutionResult: on(IPC_CHANNELS.SCHEDULE_EXECUTION_RESULT),
  };
}
