/*
 * Binds the calls that reach the desktop outside the page, and two events that come from there.
 * `OPEN_QUICK_CAPTURE` is a constant beside the channel table, not an entry of it.
 */
import { IPC_CHANNELS, OPEN_QUICK_CAPTURE } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createDesktopApi({ on, request }: Transport) {
  return {
    selectFolder: request(IPC_CHANNELS.SELECT_FOLDER),
    showItemInFolder: request(IPC_CHANNELS.SHOW_IN_FOLDER),
    openExternal: request(IPC_CHANNELS.OPEN_EXTERNAL),

    onWebviewOpenUrl: on(IPC_CHANNELS.WEBVIEW_OPEN_URL),
    onOpenQuickCapture: on(OPEN_QUICK_CAPTURE),
  };
}
