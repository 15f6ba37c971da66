import type { DesktopWindow } from '../../platform/desktop';

let quitting = false;

export const isQuitting = (): boolean => quitting;

/** From now on, closing the window really closes it instead of hiding it. */
export function beginQuitting(): void {
  quitting = true;
}

/** A window that the person closes is only hidden, so that runs, schedules and bots can go on reporting to it. */
export function wireCloseToTray(window: Pick<DesktopWindow, 'onClosed' | 'close'>): void {
  window.onClosed(() => {
    if (isQuitting()) window.close();
  });
}
