/*
 * Connects the IPC channels for folders, links and themes to the desktop that is passed in. Themes
 * are stored in the config first, then announced to all windows and shown in the title bar. The
 * same path runs when the system preference changes while the theme is "system".
 */
import { isAbsolute, join } from 'node:path';

import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { ResolvedTheme, Theme } from '../../shared/types/settings';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { getColorTheme, getTheme, setColorTheme, setTheme } from '../settings/config-store';
import { findMovedFile, getVaultPath } from '../vault/current-vault';
import { sendToAllWindows } from './desktop';

/** What these handlers need of the desktop. */
export interface DesktopSystem {
  /** Null when the person cancels. */
  selectFolder(): Promise<string | null>;
  showItemInFolder(path: string): Promise<void>;
  openExternal(url: string): Promise<void>;
  prefersDark(): boolean;
  onPrefersDarkChanged(listener: () => void): void;
  updateTitleBarOverlay(): void;
}

export function registerDesktopHandlers(system: DesktopSystem): void {
  handle(IPC_CHANNELS.SELECT_FOLDER, () => system.selectFolder());
  handle(IPC_CHANNELS.SHOW_IN_FOLDER, async (path) => {
    // A colon alone makes no absolute path: notes are called "Plan 10:30.md".
    const stands = isAbsolute(path) || /^(\/|[a-z]:[\\/])/i.test(path);
    // The pattern above adds drive paths, which isAbsolute does not know outside Windows. So
    // "C:/Notes/a.md" is kept, and "Plans/a.md" is joined to the vault.
    const item = findMovedFile(stands ? path : join(getVaultPath(), path));
    // The error is logged and thrown again, so that the request fails for the page as well.
    await system.showItemInFolder(item).catch((error) => {
      log.scope('system').warn('Show in folder failed:', error);
      throw error;
    });
  });
  handle(IPC_CHANNELS.OPEN_EXTERNAL, async (url: unknown) => {
    // Any other value is ignored silently, so files and programs cannot be opened over this
    // channel.
    if (typeof url === 'string' && /^https?:/i.test(url)) await system.openExternal(url);
  });
  registerThemeHandlers(system);
}

function registerThemeHandlers(system: DesktopSystem): void {
  const resolved = (theme: Theme): ResolvedTheme => {
    if (theme !== 'system') return theme;
    return system.prefersDark() ? 'dark' : 'light';
  };
  // Windows are sent only "dark" or "light", so a page need not resolve "system" itself.
  const showTheme = (theme: Theme) => {
    sendToAllWindows(IPC_CHANNELS.THEME_CHANGED, resolved(theme));
    system.updateTitleBarOverlay();
  };

  handle(IPC_CHANNELS.THEME_GET, () => {
    const theme = getTheme();
    return { theme, resolved: resolved(theme) };
  });
  handle(IPC_CHANNELS.THEME_SET, (theme) => {
    // Stored first, because updateTitleBarOverlay is given no theme and depends on what is already
    // set.
    setTheme(theme);
    showTheme(theme);
  });
  // A fixed theme does not depend on the system, so the change is then of no interest.
  system.onPrefersDarkChanged(() => {
    if (getTheme() === 'system') showTheme('system');
  });

  handle(IPC_CHANNELS.COLOR_THEME_GET, getColorTheme);
  handle(IPC_CHANNELS.COLOR_THEME_SET, (theme) => {
    setColorTheme(theme);
    sendToAllWindows(IPC_CHANNELS.COLOR_THEME_CHANGED, theme);
    system.updateTitleBarOverlay();
  });
}
