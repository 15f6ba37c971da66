import { isAbsolute, join } from 'node:path';

import type { EventSink } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { ResolvedTheme, Theme } from '../../shared/types/settings';
import { handle } from '../ipc/handle';
import { getMainWindow, sendToMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { getAudioDataUrl } from '../tts/audio-files';
import { readTTSConfigCompat, writeTTSConfigCompat } from '../tts/migration';
import { readTTSProviderSettings, saveProviderRuntime, setActiveProvider } from '../tts/provider-config';
import { testTTSProvider } from '../tts/synthesize-speech';
import { relayToCloud } from './cloud-relay';
import {
  getColorTheme,
  getConfig,
  getDefaultModelId,
  getModels,
  getProviders,
  getStoredVaultPath,
  getTheme,
  saveModels,
  saveProviders,
  setColorTheme,
  setConfig,
  setDefaultModelId,
  setTheme,
} from './config-store';

/** What these handlers need of the desktop, the vault and start-up. */
export interface CoreSystem {
  /** Null when the person cancels. */
  selectFolder(): Promise<string | null>;
  showItemInFolder(path: string): Promise<void>;
  openExternal(url: string): Promise<void>;
  prefersDark(): boolean;
  onPrefersDarkChanged(listener: () => void): void;
  updateTitleBarOverlay(): void;
  /** Starts everything that belongs to a newly chosen vault; the empty text means none. */
  openVault(path: string): Promise<void>;
  startWatching(window: EventSink, inboxPath: string): void;
  stopWatching(): void;
}

const logger = log.scope('system');
const providerService = () => import('./provider-service'); // only the provider dialogs need it

export function registerCoreHandlers(system: CoreSystem): void {
  registerDesktopHandlers(system);
  registerConfigHandlers(system);
  registerModelHandlers();
  registerThemeHandlers(system);
  registerSpeechHandlers();

  handle(IPC_CHANNELS.WATCH_INBOX, (inboxPath) => {
    const window = getMainWindow();
    if (window) system.startWatching(window, inboxPath);
  });
  handle(IPC_CHANNELS.UNWATCH_INBOX, () => system.stopWatching());
}

function registerDesktopHandlers(system: CoreSystem): void {
  handle(IPC_CHANNELS.SELECT_FOLDER, () => system.selectFolder());
  handle(IPC_CHANNELS.SHOW_IN_FOLDER, (path) => {
    // A colon alone makes no absolute path: notes are called "Plan 10:30.md".
    const stands = isAbsolute(path) || /^(\/|[a-z]:[\\/])/i.test(path);
    const item = stands ? path : join(getStoredVaultPath(), path);
    system.showItemInFolder(item).catch((error) => logger.warn('Show in folder failed:', error));
  });
  handle(IPC_CHANNELS.OPEN_EXTERNAL, async (url: unknown) => {
    if (typeof url === 'string' && /^https?:/i.test(url)) await system.openExternal(url);
  });
}

function registerConfigHandlers(system: CoreSystem): void {
  handle(IPC_CHANNELS.GET_CONFIG, getConfig);
  handle(IPC_CHANNELS.SET_CONFIG, (key, value) => {
    setConfig(key, value);
    if (key === 'vaultPath' && typeof value === 'string') {
      system.openVault(value).catch((error) => logger.error('Opening the vault failed:', error));
    }
  });
  handle(IPC_CHANNELS.CLOUD_FETCH, (request) => relayToCloud(request));
}

function registerModelHandlers(): void {
  handle(IPC_CHANNELS.PROVIDER_GET_ALL, getProviders);
  handle(IPC_CHANNELS.PROVIDER_SAVE_ALL, saveProviders);
  handle(IPC_CHANNELS.PROVIDER_TEST, async ({ baseURL, apiKey }) =>
    (await providerService()).testProvider(baseURL, apiKey),
  );
  handle(IPC_CHANNELS.PROVIDER_FETCH_MODELS, async ({ baseURL, apiKey }) =>
    (await providerService()).fetchModels(baseURL, apiKey),
  );
  handle(IPC_CHANNELS.MODEL_GET_ALL, getModels);
  handle(IPC_CHANNELS.MODEL_SAVE_ALL, saveModels);
  handle(IPC_CHANNELS.MODEL_GET_DEFAULT_ID, getDefaultModelId);
  handle(IPC_CHANNELS.MODEL_SET_DEFAULT_ID, setDefaultModelId);
}

function registerThemeHandlers(system: CoreSystem): void {
  const resolved = (theme: Theme): ResolvedTheme => {
    if (theme !== 'system') return theme;
    return system.prefersDark() ? 'dark' : 'light';
  };
  const showTheme = (theme: Theme) => {
    sendToMainWindow(IPC_CHANNELS.THEME_CHANGED, resolved(theme));
    system.updateTitleBarOverlay();
  };

  handle(IPC_CHANNELS.THEME_GET, () => {
    const theme = getTheme();
    return { theme, resolved: resolved(theme) };
  });
  handle(IPC_CHANNELS.THEME_SET, (theme) => {
    setTheme(theme);
    showTheme(theme);
  });
  system.onPrefersDarkChanged(() => {
    if (getTheme() === 'system') showTheme('system');
  });

  handle(IPC_CHANNELS.COLOR_THEME_GET, getColorTheme);
  handle(IPC_CHANNELS.COLOR_THEME_SET, (theme) => {
    setColorTheme(theme);
    sendToMainWindow(IPC_CHANNELS.COLOR_THEME_CHANGED, theme);
    system.updateTitleBarOverlay();
  });
}

function registerSpeechHandlers(): void {
  handle(IPC_CHANNELS.TTS_GET_CONFIG, readTTSConfigCompat);
  handle(IPC_CHANNELS.TTS_SET_CONFIG, writeTTSConfigCompat);
  handle(IPC_CHANNELS.TTS_GET_AUDIO, getAudioDataUrl);
  handle(IPC_CHANNELS.TTS_GET_PROVIDER_SETTINGS, readTTSProviderSettings);
  handle(IPC_CHANNELS.TTS_SAVE_PROVIDER, saveProviderRuntime);
  handle(IPC_CHANNELS.TTS_SET_ACTIVE_PROVIDER, setActiveProvider);
  handle(IPC_CHANNELS.TTS_TEST_PROVIDER, testTTSProvider);
}
