/*
 * Gives a page its requests for configuration, providers, models and themes, bound to their
 * channels. A getter answers once, so a page that must follow later theme changes also subscribes
 * to the matching event.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

/**
 * Takes `on` and `request` out of the transport, so both must work without `this`, as the arrow
 * functions that `connect` returns do.
 */
export function createSettingsApi({ on, request }: Transport) {
  return {
    getConfig: request(IPC_CHANNELS.GET_CONFIG),
    setConfig: request(IPC_CHANNELS.SET_CONFIG),
    cloudFetch: request(IPC_CHANNELS.CLOUD_FETCH),
    getProviders: request(IPC_CHANNELS.PROVIDER_GET_ALL),
    saveProviders: request(IPC_CHANNELS.PROVIDER_SAVE_ALL),
    testProvider: request(IPC_CHANNELS.PROVIDER_TEST),
    fetchProviderModels: request(IPC_CHANNELS.PROVIDER_FETCH_MODELS),
    getModels: request(IPC_CHANNELS.MODEL_GET_ALL),
    saveModels: request(IPC_CHANNELS.MODEL_SAVE_ALL),
    getDefaultModelId: request(IPC_CHANNELS.MODEL_GET_DEFAULT_ID),
    setDefaultModelId: request(IPC_CHANNELS.MODEL_SET_DEFAULT_ID),
    getTheme: request(IPC_CHANNELS.THEME_GET),
    setTheme: request(IPC_CHANNELS.THEME_SET),
    getColorTheme: request(IPC_CHANNELS.COLOR_THEME_GET),
    setColorTheme: request(IPC_CHANNELS.COLOR_THEME_SET),

    onThemeChanged: on(IPC_CHANNELS.THEME_CHANGED),
    onColorThemeChanged: on(IPC_CHANNELS.COLOR_THEME_CHANGED),
  };
}
