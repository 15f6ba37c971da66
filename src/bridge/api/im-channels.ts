/*
 * Manages the configured channels from a page: their stored configuration, a test, and starting,
 * stopping or restarting them. The current status can be asked for with `channelsGetStatus`, and
 * later changes arrive through `onChannelsStatusChanged`, so a page that shows it uses both.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createImChannelsApi({ on, request }: Transport) {
  return {
    channelsListConfig: request(IPC_CHANNELS.CHANNELS_LIST_CONFIG),
    channelsSaveConfig: request(IPC_CHANNELS.CHANNELS_SAVE_CONFIG),
    channelsDeleteConfig: request(IPC_CHANNELS.CHANNELS_DELETE_CONFIG),
    channelsTest: request(IPC_CHANNELS.CHANNELS_TEST),
    channelsStart: request(IPC_CHANNELS.CHANNELS_START),
    channelsStop: request(IPC_CHANNELS.CHANNELS_STOP),
    channelsRestart: request(IPC_CHANNELS.CHANNELS_RESTART),
    channelsGetStatus: request(IPC_CHANNELS.CHANNELS_GET_STATUS),

    onChannelsStatusChanged: on(IPC_CHANNELS.CHANNELS_STATUS_CHANGED),
  };
}
