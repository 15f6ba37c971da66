/*
 * Connects each canvas channel to the function that does its work. Importing the module registers
 * nothing; that happens when registerCanvasHandlers is called.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { handle } from '../ipc/handle';
import { createCanvas, listCanvases, publishCanvas, readCanvas, updateCanvas } from './canvas-service';
import { getCanvasVersions, getVersionContent } from './canvas-versions';

export function registerCanvasHandlers(): void {
  handle(IPC_CHANNELS.CANVAS_CREATE, (params) => createCanvas(params));
  handle(IPC_CHANNELS.CANVAS_READ, readCanvas);
  handle(IPC_CHANNELS.CANVAS_UPDATE, (identifier, content) => updateCanvas(identifier, content));
  // A call without a folder hands on an empty string. The default replaces undefined alone, not
  // null.
  handle(IPC_CHANNELS.CANVAS_PUBLISH, (identifier, folder = '') => publishCanvas(identifier, folder));
  handle(IPC_CHANNELS.CANVAS_LIST, listCanvases);
  handle(IPC_CHANNELS.CANVAS_VERSIONS, getCanvasVersions);
  handle(IPC_CHANNELS.CANVAS_VERSION_READ, getVersionContent);
}
