import type { Desktop } from '../platform/desktop';
import { openExternal, openPath, showItemInFolder } from '../platform/desktop/system';
import { textOr } from '../shared/values';
import { registerAIHandlers } from './ai/ai-handlers';
import { backgroundTaskManager } from './bash/background-tasks';
import { registerGoalHandlers } from './goal/goal-service';
import { logUncaughtFailures } from './logging/log-uncaught-failures';
import { registerConversationHandlers } from './sessions/handlers';
import { initSessionSystem } from './sessions/session-system';
import { getConfig } from './settings/config-store';
import { registerCoreHandlers } from './settings/core-handlers';
import { registerFileHandlers } from './vault/file-handlers';
import { setVaultPath } from './vault/file-service';
import { chooseFolder, registerFolderDialogHandlers } from './window/choose-folder';
import { beginQuitting, wireCloseToTray } from './window/close-to-tray';
import { createWindow } from './window/create-window';
import { getMainWindow, setMainWindow } from './window/main-window';
import { updateTitleBarOverlay } from './window/title-bar';
import { createTray, openQuickCapture, showMainWindow } from './window/tray';

/** Wires every area together. Nothing here waits, and no step keeps the next from being taken. */
export function startUp(desktop: Desktop): void {
  logUncaughtFailures();

  desktop.onBeforeQuit(beginQuitting);
  desktop.onWillQuit(() => backgroundTaskManager.killAll());

  registerCoreHandlers({
    selectFolder: chooseFolder,
    showItemInFolder,
    openExternal,
    prefersDark: desktop.prefersDark,
    onPrefersDarkChanged: desktop.onPrefersDarkChanged,
    updateTitleBarOverlay,
    openVault,
    startWatching: () => {},
    stopWatching: () => {},
  });
  registerFolderDialogHandlers();
  registerGoalHandlers();
  registerFileHandlers({ openPath, getIndexer: () => undefined });
  registerConversationHandlers();
  registerAIHandlers();

  const window = createWindow(desktop);
  setMainWindow(window);
  void createTray(window);
  wireCloseToTray(window);

  const vaultPath = textOr(getConfig('vaultPath'), '');
  if (vaultPath) void openVault(vaultPath);
}

/** Somebody started the program a second time, or with a wish. */
export function wake(args: string[]): void {
  const window = getMainWindow();
  if (!window) return;
  if (args.includes('--quick-capture')) openQuickCapture(window);
  else showMainWindow(window);
}

/** Starts everything that belongs to a vault. */
async function openVault(path: string): Promise<void> {
  setVaultPath(path);
  await initSessionSystem();
}
