import type { DesktopWindow } from '../../platform/desktop/types';
import type { EventChannel } from '../../shared/channel';

let mainWindow: DesktopWindow | undefined;

/** Empty until start-up has made the window; valid from then on until the program quits. */
export const getMainWindow = (): DesktopWindow | undefined => mainWindow;

export function setMainWindow(window: DesktopWindow): void {
  mainWindow = window;
}

export function sendToMainWindow<Payload>(
  channel: EventChannel<Payload>,
  ...payload: [Payload] extends [void] ? [] : [payload: Payload]
): void {
  mainWindow?.send(channel, ...payload);
}
