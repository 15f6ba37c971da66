import type { Desktop } from '../platform/desktop';
import { openExternal, openPath, showItemInFolder } from '../platform/desktop/system';
import { registerAIHandlers } from './ai/ai-handlers';
import { backgroundTaskManager } from './bash/background-tasks';
import { registerCanvasHandlers } from './canvas/handlers';
import { registerCaptureHandlers } from './capture/handlers';
import { registerGoalHandlers } from './goal/goal-service';
import { registerImageGenHandlers } from './image-gen/handlers';
import { getMainWindow, setMainWindow } from './ipc/main-window';
import { logUncaughtFailures } from './logging/log-uncaught-failures';
import { log } from './logging/logger';
import { registerMcpHandlers } from './mcp/handlers';
import { initMcpSystem, shutdownMcpSystem } from './mcp/mcp-system';
import { activeChatRuns } from './sessions/active-chat-runs';
import { runAutoArchive } from './sessions/auto-archive';
import { registerConversationHandlers } from './sessions/handlers';
import { migrateToJSonlOnly } from './sessions/older-stores';
import { sessionStore } from './sessions/session-store';
import { initSessionSystem } from './sessions/session-system';
import { getStoredVaultPath } from './settings/config-store';
import { registerCoreHandlers } from './settings/core-handlers';
import { registerIncubationHandlers, registerSkillHandlers } from './skills/handlers';
import { forceSyncPresetSkills, syncPresetSkills } from './skills/preset-skill-service';
import { migrateLegacyTTSConfig } from './tts/migration';
import { registerAnalyticsHandlers } from './vault/analytics-scan';
import { registerDbHandlers } from './vault/db-handlers';
import { registerFileHandlers } from './vault/file-handlers';
import { getVaultPath, setVaultPath } from './vault/file-service';
import { startWatching } from './vault/inbox-watcher';
import { closeVaultIndexer, getIndexer, initVaultIndexer } from './vault/note-index';
import { registerSearchHandlers } from './vault/quick-open';
import { startVaultWatching, stopVaultWatching, stopWatching } from './vault/vault-watcher';
import { registerWebSearchHandlers } from './web-search/handlers';
import { chooseFolder, registerFolderDialogHandlers } from './window/choose-folder';
import { beginQuitting, wireCloseToTray } from './window/close-to-tray';
import { createWindow } from './window/create-window';
import { updateTitleBarOverlay } from './window/title-bar';
import { createTray, openQuickCapture, showMainWindow } from './window/tray';

const QUICK_CAPTURE = '--quick-capture';
const ARCHIVED_AFTER_DAYS = 30;

/** Wires every area together. Nothing here waits, and no step keeps the next from being taken. */
export function startUp(desktop: Desktop): void {
  logUncaughtFailures();
  stopAtTheEnd(desktop);
  registerHandlers(desktop);
  openMainWindow(desktop);

  const vaultPath = getStoredVaultPath();
  if (vaultPath) {
    void openVault(vaultPath);
    tidyUp();
  }
  desktop.registerShortcut('Control+Shift+Space', () => wake([]));
  if (process.argv.includes(QUICK_CAPTURE)) wake([QUICK_CAPTURE]);
}

/** In this order. What a step answers is waited for at the very end, together. */
function stopAtTheEnd({ onBeforeQuit, onWillQuit }: Desktop): void {
  onBeforeQuit(beginQuitting);
  onBeforeQuit(stopWatching);
  onBeforeQuit(closeVaultIndexer);
  onBeforeQuit(() => void shutdownMcpSystem()); // the servers end by themselves, also after us

  onWillQuit(() => activeChatRuns.abortAll());
  onWillQuit(() => backgroundTaskManager.killAll());
}

function registerHandlers(desktop: Desktop): void {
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
  registerFileHandlers({ openPath, getIndexer });
  registerSearchHandlers();
  registerWebSearchHandlers(forceSyncPresetSkills);
  registerImageGenHandlers();
  registerAnalyticsHandlers();
  registerDbHandlers();
  registerAIHandlers();
  registerConversationHandlers();
  registerCanvasHandlers();
  registerCaptureHandlers();
  registerGoalHandlers();
  registerMcpHandlers();
  registerSkillHandlers();
  registerIncubationHandlers();
}

function openMainWindow(desktop: Desktop): void {
  const window = createWindow(desktop);
  setMainWindow(window);
  void createTray(window);
  wireCloseToTray(window);
}

/** Starts everything that belongs to a vault: the stored one at start-up, and each that a person chooses later. */
async function openVault(path: string): Promise<void> {
  if (path !== getVaultPath()) {
    stopVaultWatching();
    void activeChatRuns.abortAll(); // agents at work would write their next notes into the new vault
    sessionStore.clear();
  }
  setVaultPath(path);
  syncPresetSkills(path).catch((error) => log.scope('preset-skills').error('Sync failed:', error));
  void indexVault();
  await initSessionSystem();
  initMcpSystem().catch((error) => log.scope('mcp').error('Init failed:', error));
}

async function indexVault(): Promise<void> {
  try {
    if (await initVaultIndexer()) startVaultWatching();
  } catch (error) {
    log.scope('VaultIndexer').error('Auto-init failed:', error);
  }
}

/** Once at each start, for what older versions and long months have left behind. */
function tidyUp(): void {
  migrateLegacyTTSConfig().catch((error) => log.scope('tts/migration').error('Migration failed:', error));
  migrateToJSonlOnly();
  runAutoArchive(ARCHIVED_AFTER_DAYS).catch((error) =>
    log.scope('auto-archive').debug('Startup auto-archive failed', { err: String(error) }),
  );
}

/** Somebody started the program a second time, or with a wish. */
export function wake(args: string[]): void {
  const window = getMainWindow();
  if (!window) return;
  if (args.includes(QUICK_CAPTURE)) openQuickCapture(window);
  else showMainWindow(window);
}
