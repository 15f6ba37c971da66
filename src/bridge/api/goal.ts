/*
 * Lets a page set, read and update a goal and its settings. Changes are also announced through
 * `onGoalUpdated`, so a page can follow them without asking repeatedly.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createGoalApi({ on, request }: Transport) {
  return {
    goalSet: request(IPC_CHANNELS.GOAL_SET),
    goalGet: request(IPC_CHANNELS.GOAL_GET),
    goalUpdate: request(IPC_CHANNELS.GOAL_UPDATE),
    goalGetSettings: request(IPC_CHANNELS.GOAL_GET_SETTINGS),
    goalSetSettings: request(IPC_CHANNELS.GOAL_SET_SETTINGS),

    onGoalUpdated: on(IPC_CHANNELS.GOAL_UPDATED),
  };
}
