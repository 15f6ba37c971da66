import { readFile } from 'node:fs/promises';

import type { DesktopWindow } from '../../platform/desktop';
import { type Tray, type TrayMenu, createTray as createSystemTray } from '../../platform/desktop/system';
import { OPEN_QUICK_CAPTURE } from '../../shared/ipc-channels';
import { APP_NAME } from '../app-folders';
import { log } from '../logging/logger';
import { getDesktop } from './desktop';

const ICON = new URL('../../resources/icon.png', import.meta.url); // relative to dist/main

let tray: Promise<Tray | undefined> | undefined;

/**
 * The tray icon, which shows a hidden window. Later calls reuse it for a new one, or bring it into a new session.
 * Undefined without a system tray.
 */
export function createTray(window: DesktopWindow): Promise<Tray | undefined> {
  const menu = trayMenu(window);
  const onClick = () => showMainWindow(window);
  const last = tray;
  tray = (async () => {
    const existing = await last;
    if (!existing?.isInSession()) {
      existing?.destroy();
      return createSystemTray({ icon: await readFile(ICON), tooltip: APP_NAME, menu, onClick });
    }
    existing.setMenu(menu);
    existing.setOnClick(onClick);
    return existing;
  })().catch((error) => {
    log.scope('tray').warn('No tray icon:', error);
    return undefined;
  });
  return tray;
}

function trayMenu(window: DesktopWindow): TrayMenu {
  return [
    { label: `Show ${APP_NAME}`, click: () => showMainWindow(window) },
    { label: 'Quick Capture', click: () => openQuickCapture(window) },
    'separator',
    { label: 'Quit', click: () => void getDesktop()?.quit() },
  ];
}

export function openQuickCapture(window: DesktopWindow): void {
  showMainWindow(window);
  window.sendWhenHeard(OPEN_QUICK_CAPTURE);
}

export function showMainWindow(window: DesktopWindow): void {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}
