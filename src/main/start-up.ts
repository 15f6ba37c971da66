import type { Desktop } from '../platform/desktop';
import { openExternal, openPath, showItemInFolder } from '../platform/desktop/system';
import { textOr } from '../shared/values';
import { activeChatRuns } from './ai/active-chat-runs';
import { registerAIHandlers } from './ai/ai-handlers';
import { backgroundTaskManager } from './bash/background-tasks';
import { registerCanvasHandlers } from './canvas/handlers';
import { registerCaptureHandlers } from './capture/handlers';
import { registerGoalHandlers } from './goal/goal-service';
import { registerImageGenHandlers } from './image-gen/handlers';
import { logUncaughtFailures } from './logging/log-uncaught-failures';
import { log } from './logging/logger';
import { runAutoArchive } from './sessions/auto-archive';
import { registerConversationHandlers } from './sessions/handlers';
import { migrateToJSonlOnly } from './sessions/older-stores';
import { initSessionSystem } from './sessions/session-system';
import { getConfig } from './settings/config-store';
import { registerCoreHandlers } from './settings/core-handlers';
import { migrateLegacyTTSConfig } from './tts/migration';
import { registerAnalyticsHandlers } from './vault/analytics-scan';
import { registerDbHandlers } from './vault/db-handlers';
import { registerFileHandlers } from './vault/file-handlers';
import { setVaultPath } from './vault/file-service';
import { startWatching } from './vault/inbox-watcher';
import { closeVaultIndexer, getIndexer, initVaultIndexer } from './vault/note-index';
import { registerSearchHandlers } from './vault/quick-open';
import { startVaultWatching, stopWatching } from './vault/vault-watcher';
import { registerWebSearchHandlers } from './web-search/handlers';
import { chooseFolder, registerFolderDialogHandlers } from './window/choose-folder';
import { beginQuitting, wireCloseToTray } from './window/close-to-tray';
import { createWindow } from './window/create-window';
import { getMainWindow, setMainWindow } from './window/main-window';
import { updateTitleBarOverlay } from './window/title-bar';
import { createTray, openQuickCapture, showMainWindow } from './window/tray';

const ARCHIVED_AFTER_DAYS = 30;

/** Wires every area together. Nothing here waits, and no step keeps the next from being taken. */
export function startUp(desktop: Desktop): void {
  logUncaughtFailures();

  desktop.onBeforeQuit(beginQuitting);
  desktop.onBeforeQuit(() => {
    stopWatching();
    return closeVaultIndexer();
  });
  desktop.onWillQuit(() => activeChatRuns.abortAll());
  desktop.onWillQuit(() => backgroundTaskManager.killAll());

  registerCoreHandlers({
    selectFolder: chooseFolder,
    showItemInFolder,
    openExternal,
    prefersDark: desktop.prefersDark,
    onPrefersDarkChanged: desktop.onPrefersDarkChanged,
    updateTitleBarOverlay,
    openVault,
    startWatching,
    stopWatching,
  });
  registerFolderDialogHandlers();
  registerGoalHandlers();
  registerFileHandlers({ openPath, getIndexer });
  registerSearchHandlers();
  registerWebSearchHandlers(async () => {
    throw new Error('There are no preset skills yet');
  });
  registerImageGenHandlers();
  registerAnalyticsHandlers();
  registerDbHandlers();
  registerConversationHandlers();
  registerAIHandlers();
  registerCanvasHandlers();
  registerCaptureHandlers();

  const window = createWindow(desktop);
  setMainWindow(window);
  void createTray(window);
  wireCloseToTray(window);

  const vaultPath = textOr(getConfig('vaultPath'), '');
  if (vaultPath) {
    void openVault(vaultPath);
    migrateLegacyTTSConfig().catch((error) => log.scope('tts/migration').error('Migration failed:', error));
    tidyConversations();
  }
}

function tidyConversations(): void {
  migrateToJSonlOnly();
  runAutoArchive(ARCHIVED_AFTER_DAYS).catch((error) =>
    log.scope('auto-archive').debug('Startup auto-archive failed', error),
  );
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
  void indexVault();
  await initSessionSystem();
}

async function indexVault(): Promise<void> {
  try {
    if (await initVaultIndexer()) startVaultWatching();
  } catch (error) {
    log.scope('VaultIndexer').error('Auto-init failed:', error);
  }
}
