/*
 * Connects two IPC channels to the yolo mode setting: one reads it, the other writes it and
 * answers true.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { handle } from '../ipc/handle';
import { getBashYoloMode, setBashYoloMode } from '../settings/config-store';

export function registerBashHandlers(): void {
  handle(IPC_CHANNELS.BASH_YOLO_GET, getBashYoloMode);
  handle(IPC_CHANNELS.BASH_YOLO_SET, ({ enabled }) => {
    setBashYoloMode(enabled);
    return true;
  });
}
