/*
 * Connects the areas of the main process and ties the services of a vault to one shared `vault`
 * object. startUp registers shutdown and request handlers, opens the window and then opens the
 * stored vault, if there is one. Later requests of a page come in through answer, which lets them
 * wait while a vault is being opened, and a page can have another vault opened through the core
 * handlers. Starting the program again, or the shortcut, leads to activate, which needs the main
 * window that startUp has set.
 */
import type { Desktop, DesktopWindow } from '../platform/desktop';
import { openExternal, openPath, showItemInFolder } from '../platform/desktop/system';
import { trustSystemCertificates } from '../platform/http';
import { KEEP_DRAFT, LANGUAGE_CHANGED, PAGE_IS_LISTENING, READ_DRAFTS } from '../shared/internal-channels';
import { registerAIHandlers } from './ai/ai-handlers';
import { registerSendQueueHandlers, startSendQueues, tellSendQueues } from './ai/queue/queued-sends';
import { backgroundTaskManager } from './bash/background-tasks';
import { disposeAllShellSessions } from './bash/bash-session';
import { registerBashHandlers } from './bash/handlers';
import { removeOldTasks } from './bash/kept-tasks';
import { killAllCommands } from './bash/running-command';
import { registerCanvasHandlers } from './canvas/handlers';
import { registerCaptureHandlers } from './capture/handlers';
import { startChatApps } from './channels/gateway';
import { registerChannelHandlers } from './channels/handlers';
import { registerDraftHandlers, saveDrafts } from './drafts/drafts';
import { registerGoalHandlers } from './goal/goal-service';
import { startGuard } from './guard/guard';
import { registerImageGenHandlers } from './image-gen/handlers';
import { answerRequest, handle } from './ipc/handle';
import { getMainWindow, setMainWindow } from './ipc/main-window';
import { repeatOpenQuestions } from './ipc/wait-for-answer';
import { registerLangfuseHandlers } from './langfuse/handlers';
import { ensureLogFileUtf8Bom } from './logging/log-file';
import { logUncaughtFailures } from './logging/log-uncaught-failures';
import { log } from './logging/logger';
import { registerMcpHandlers } from './mcp/handlers';
import { startMcpServers } from './mcp/mcp-system';
import { registerMemoryHandlers, registerVectorMemoryHandlers } from './memory/handlers';
import { getMemoryFolder } from './memory/memory-settings';
import { startMemory } from './memory/memory-system';
import { registerPetHandlers } from './pet/handlers';
import { closePetWindow, initPetWindow } from './pet/pet-window';
import { registerScheduleHandlers } from './schedule/handlers';
import { startScheduleService } from './schedule/schedule-service';
import { activeChatRuns } from './sessions/active-chat-runs';
import { registerConversationHandlers } from './sessions/handlers';
import { migrateToJSonlOnly } from './sessions/older-stores';
import { registerSessionHandlers } from './sessions/session-handlers';
import { startSessions } from './sessions/session-system';
import { getStoredVaultPath } from './settings/config-store';
import { registerCoreHandlers } from './settings/core-handlers';
import { registerIncubationHandlers, registerSkillHandlers } from './skills/handlers';
import { forceSyncPresetSkills, startPresetSkills } from './skills/preset-skill-service';
import { registerSubagentHandlers } from './subagent/handlers';
import { repeatSubagentEvents } from './subagent/keep-events';
import { registerSystemPromptHandlers } from './system-prompt/handlers';
import { registerSpeechHandlers } from './tts/handlers';
import { migrateLegacyTTSConfig } from './tts/migration';
import { registerFileHandlers } from './vault/file-handlers';
import { mayBeEmpty, mustBeFilled } from './vault/files/vault-folder';
import { registerAnalyticsHandlers } from './vault/note-index/analytics-scan';
import { registerDbHandlers } from './vault/note-index/db-handlers';
import { registerQuickOpenHandlers } from './vault/note-index/quick-open';
import { followVault, getCurrentIndexer, getIndexError } from './vault/open-index';
import { createVaultServices, type VaultService } from './vault/vault-services';
import { registerWebSearchHandlers } from './web-search/handlers';
import { chooseFolder, registerFolderDialogHandlers } from './window/choose-folder';
import { beginQuitting, wireCloseToTray } from './window/close-to-tray';
import { createWindow } from './window/create-window';
import { sendToAllWindows } from './window/desktop';
import { registerDesktopHandlers } from './window/handlers';
import { updateTitleBarOverlay } from './window/title-bar';
import { createTray, openQuickCapture, showMainWindow } from './window/tray';

/**
 * Looked for in the arguments of the first start as well as in those handed to activate.
 */
const QUICK_CAPTURE = '--quick-capture';

/** Everything that belongs to the open vault, in the order in which it starts; it stops in reverse order. */
export const VAULT_SERVICES: readonly VaultService[] = [
  startSessions,
  startPresetSkills,
  followVault,
  startMemory,
  startMcpServers,
  startGuard,
  runShellsAndAgents,
  startSendQueues,
  startScheduleService,
  startChatApps,
];

/**
 * The only instance here: opening, closing and waiting all go through it, so that they see the
 * same state.
 */
const vault = createVaultServices(VAULT_SERVICES);

/** Starts and connects all areas. Nothing is awaited here, so that no step delays the next. */
export function startUp(desktop: Desktop): void {
  // Comes first, so that failures in the steps below can be logged.
  logUncaughtFailures();
  ensureLogFileUtf8Bom();
  registerShutdown(desktop);
  // Before the window opens, so that its page finds a handler for its first requests.
  registerHandlers(desktop);
  openMainWindow(desktop);
  void initPetWindow(desktop);
  void trustSystemCertificates();

  const vaultPath = getStoredVaultPath();
  // Without a stored path no vault is opened and no migration runs at this start; the page can
  // still have a vault opened through openChosenVault.
  if (vaultPath) {
    mustBeFilled(vaultPath);
    // Not awaited: the window is already there, and requests that depend on the vault wait in
    // answer.
    void openVault(vaultPath);
    migrateAndCleanUp();
  }
  // Empty arguments, so the shortcut brings up the main window and not the quick capture.
  desktop.registerShortcut('Control+Shift+Space', () => activate([]));
  // Must follow openMainWindow, because activate does nothing as long as no main window is set.
  if (process.argv.includes(QUICK_CAPTURE)) activate([QUICK_CAPTURE]);
}

/** Shutdown handlers. They run in this order and share a timeout of a few seconds. */
function registerShutdown({ onBeforeQuit, onWillQuit }: Desktop): void {
  // Before the windows and the vault are closed, so that close-to-tray already knows that the
  // program is quitting.
  onBeforeQuit(beginQuitting);
  onBeforeQuit(closePetWindow);
  // Handed over as a bare function, so close must work without `this`.
  onBeforeQuit(vault.close);
  onWillQuit(saveDrafts); // a page reports the last ones when it closes
}

function registerHandlers(desktop: Desktop): void {
  // Returns the promise of openVault, so the caller can wait for the opening and learns of its
  // failure.
  const openChosenVault = (path: string) => {
    mayBeEmpty(path);
    return openVault(path);
  };
  registerCoreHandlers(openChosenVault, (language) => {
    sendToAllWindows(LANGUAGE_CHANGED, language);
    const window = getMainWindow();
    if (window) void createTray(window); // with its menu in that language
  });
  registerDesktopHandlers({
    selectFolder: chooseFolder,
    showItemInFolder,
    openExternal,
    prefersDark: desktop.prefersDark,
    onPrefersDarkChanged: desktop.onPrefersDarkChanged,
    updateTitleBarOverlay,
  });
  registerFolderDialogHandlers();
  // getCurrentIndexer is passed as a function, not called here: no vault is open yet, and the open
  // one can change later.
  registerFileHandlers({ openPath, showItemInFolder, getIndexer: getCurrentIndexer });
  registerQuickOpenHandlers(getMemoryFolder);
  registerWebSearchHandlers(forceSyncPresetSkills);
  registerImageGenHandlers();
  registerSpeechHandlers();
  registerAnalyticsHandlers();
  registerDbHandlers();
  registerAIHandlers();
  registerSendQueueHandlers();
  registerDraftHandlers();
  // Events sent before a page listens do not reach it, so the state of sub-agents, open questions
  // and send queues is sent once it says that it is ready.
  handle(PAGE_IS_LISTENING, () => {
    repeatSubagentEvents();
    repeatOpenQuestions();
    tellSendQueues();
  });
  registerSystemPromptHandlers();
  registerBashHandlers();
  registerSubagentHandlers();
  registerLangfuseHandlers();
  registerSessionHandlers();
  registerConversationHandlers();
  registerCanvasHandlers();
  registerCaptureHandlers();
  registerChannelHandlers();
  registerGoalHandlers();
  registerMcpHandlers();
  registerMemoryHandlers();
  registerVectorMemoryHandlers();
  registerSkillHandlers();
  registerIncubationHandlers();
  registerScheduleHandlers();
  registerPetHandlers();
}

function openMainWindow(desktop: Desktop): void {
  const window = createWindow(desktop);
  // Set before the tray and the close behaviour are wired, and before startUp may call activate,
  // which reads it.
  setMainWindow(window);
  void createTray(window);
  wireCloseToTray(window);
}

/**
 * Vault service: stops agent runs, background commands and shell sessions, because they must not write into the next
 * vault. They start on request.
 */
function runShellsAndAgents(vaultPath: string): () => Promise<void> {
  // Runs on its own, so the services after this one need not wait for the cleanup.
  void removeOldTasks(vaultPath);
  return async () => {
    // The runs are stopped first and awaited, because a run that is still going could start
    // another command after the killing below.
    await activeChatRuns.abortAll();
    await Promise.all([backgroundTaskManager.killAll(), killAllCommands()]);
    // Last, when the commands have been dealt with.
    disposeAllShellSessions();
  };
}

/** Opens a vault. Does nothing when it is already open, unless its index could not be opened. */
async function openVault(path: string): Promise<void> {
  // With the same path and no index error nothing happens; the same path with an index error opens
  // the vault again, which is the way to retry; another path is opened in any case.
  if (!vault.isChosen(path) || getIndexError() !== null) await vault.open(path);
}

/**
 * Answers a request of a page. While another vault is being opened, the request waits, because its answer belongs to
 * the new vault.
 */
export async function answer(window: DesktopWindow, channel: string, args: unknown[]): Promise<unknown> {
  // The two draft channels are answered at once, even in the middle of a change of vault. For the
  // others the wait comes before answerRequest, so that a handler does not start on the old vault.
  if (channel !== KEEP_DRAFT && channel !== READ_DRAFTS) await vault.settled();
  return answerRequest(window, channel, args);
}

/** Migrations and cleanup, once at each start. */
function migrateAndCleanUp(): void {
  // Not awaited, so its failure has to be caught here; it is logged, and the other migration runs
  // regardless.
  migrateLegacyTTSConfig().catch((error) => log.scope('tts/migration').error('Migration failed:', error));
  migrateToJSonlOnly();
}

/** Called when the program is started a second time, or by a shortcut; `args` may ask for the quick capture. */
export function activate(args: string[]): void {
  const window = getMainWindow();
  // There may be no main window yet, and then the request is dropped, not kept for later.
  if (!window) return;
  void createTray(window); // the person may have logged in again since
  if (args.includes(QUICK_CAPTURE)) openQuickCapture(window);
  else showMainWindow(window);
}
