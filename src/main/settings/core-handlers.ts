/*
 * Connects the IPC channels for settings, providers and models with the functions that store them.
 * Most handlers just pass their arguments on; the config channels also convert the inbox path, and
 * a write can open a vault or switch the language shown.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Language } from '../../shared/types/settings';
import { tryTo } from '../../shared/values';
import { handle } from '../ipc/handle';
import { getVaultPath } from '../vault/current-vault';
import { inboxFolderOf } from '../vault/files/entered-folder';
import { relayToCloud } from './cloud-relay';
import {
  getConfig,
  getDefaultModelId,
  getModels,
  getProviders,
  saveModels,
  saveProviders,
  setConfig,
  setDefaultModelId,
} from './config-store';

const providerService = () => import('./provider-service'); // loaded lazily for the provider dialogs

/**
 * Resolves the inbox folder against the vault that is current at the time of the call; other keys
 * and non-text values pass unchanged.
 */
const asStored = (key: string, value: unknown): unknown =>
  key === 'inboxPath' && typeof value === 'string' ? inboxFolderOf(value, getVaultPath()) : value;

/** `openVault` opens a newly chosen vault; the empty text means none. `showLanguage` tells the windows their language. */
export function registerCoreHandlers(
  openVault: (path: string) => Promise<void>,
  showLanguage: (language: Language) => void,
): void {
  // If the conversion throws, `tryTo` yields undefined and the raw value is answered, so the
  // setting can still be read.
  handle(IPC_CHANNELS.GET_CONFIG, (key) => {
    const value = getConfig(key);
    // Earlier versions stored it as it was entered.
    return key === 'inboxPath' ? (tryTo(() => asStored(key, value)) ?? value) : value;
  });
  handle(IPC_CHANNELS.SET_CONFIG, async (key, value) => {
    // Storing comes first: if the conversion throws, nothing is stored or opened, but if
    // `openVault` fails, the new path is already saved.
    setConfig(key, asStored(key, value));
    // Any value but 'zh' shows English.
    if (key === 'language') showLanguage(value === 'zh' ? 'zh' : 'en');
    // Awaited, so the window gets its answer after the vault has opened, or the error.
    if (key === 'vaultPath' && typeof value === 'string') await openVault(value);
  });
  handle(IPC_CHANNELS.CLOUD_FETCH, (request) => relayToCloud(request));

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
