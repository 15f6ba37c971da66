/*
 * Keeps one tray icon for the process and ties its click and its menu to a given window. Menu
 * entries bring that window to the front, open quick capture in it or quit. The labels are fixed
 * when the menu is built, so a change of language needs another call.
 */
import { readFile } from 'node:fs/promises';

import type { DesktopWindow } from '../../platform/desktop';
import { type Tray, type TrayMenu, createTray as createSystemTray } from '../../platform/desktop/system';
import { OPEN_QUICK_CAPTURE } from '../../shared/ipc-channels';
import { APP_NAME } from '../app-folders';
import { log } from '../logging/logger';
import { inWindowLanguage } from '../settings/window-language';
import { getDesktop } from './desktop';

const ICON = new URL('../../resources/icon.png', import.meta.url); // relative to dist/main

let tray: Promise<Tray | undefined> | undefined;

/**
 * The tray icon, which shows a hidden window. Later calls reuse it for a new one, bring it into a new session, or give
 * its menu the new language. Undefined without a system tray.
 */
export function createTray(window: DesktopWindow): Promise<Tray | undefined> {
  const menu = trayMenu(window);
  const onClick = () => showMainWindow(window);
  const last = tray;
  // Set before anything is awaited, so that each call waits for the one before it. Two calls in
  // quick succession thus share one icon instead of making two.
  tray = (async () => {
    const existing = await last;
    // Also true when there is no icon yet or the last attempt failed.
    if (!existing?.isInSession()) {
      existing?.destroy();
      return createSystemTray({ icon: await readFile(ICON), tooltip: APP_NAME, menu, onClick });
    }
    existing.setMenu(menu);
    existing.setOnClick(onClick);
    return existing;
  })().catch((error) => {
    // A failure becomes undefined, so the next call can await this one without an error and try
    // again.
    log.scope('tray').warn('No tray icon:', error);
    return undefined;
  });
  return tray;
}

function trayMenu(window: DesktopWindow): TrayMenu {
  return [
    {
      label: inWindowLanguage({ en: `Show ${APP_NAME}`, zh: `显示 ${APP_NAME}` }),
      click: () => showMainWindow(window),
    },
    {
      label: inWindowLanguage({ en: 'Quick Capture', zh: '快速捕获' }),
      click: () => openQuickCapture(window),
    },
    'separator',
    { label: inWindowLanguage({ en: 'Quit', zh: '退出' }), click: () => void getDesktop()?.quit() },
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
