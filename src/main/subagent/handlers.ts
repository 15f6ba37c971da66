/*
 * Lets a page read and change the stored setting that enables sub-agents; a change is answered
 * with true.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { handle } from '../ipc/handle';
import { getSubagentEnabled, setSubagentEnabled } from '../settings/config-store';

export function registerSubagentHandlers(): void {
  handle(IPC_CHANNELS.SUBAGENT_ENABLED_GET, getSubagentEnabled);
  handle(IPC_CHANNELS.SUBAGENT_ENABLED_SET, ({ enabled }) => {
    setSubagentEnabled(enabled);
    return true;
  });
}
