/*
 * Binds the canvas calls of a page to their channels: creating, reading, updating, publishing and
 * listing, plus the list of versions and the reading of one. There are no subscriptions, so a page
 * learns of changes by asking again.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createCanvasApi({ request }: Transport) {
  return {
    canvasCreate: request(IPC_CHANNELS.CANVAS_CREATE),
    canvasRead: request(IPC_CHANNELS.CANVAS_READ),
    canvasUpdate: request(IPC_CHANNELS.CANVAS_UPDATE),
    canvasPublish: request(IPC_CHANNELS.CANVAS_PUBLISH),
    canvasList: request(IPC_CHANNELS.CANVAS_LIST),
    canvasVersions: request(IPC_CHANNELS.CANVAS_VERSIONS),
    canvasVersionRead: request(IPC_CHANNELS.CANVAS_VERSION_READ),
  };
}
