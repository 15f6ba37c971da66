/*
 * Connects the speech channels of IPC to the functions that answer them. The two config channels
 * go through the compat functions of the migration module, so a caller with the old settings
 * format is served from the provider files as well.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { handle } from '../ipc/handle';
import { getAudioDataUrl } from './audio-files';
import { readTTSConfigCompat, writeTTSConfigCompat } from './migration';
import { readTTSProviderSettings, saveProviderRuntime, setActiveProvider } from './provider-config';
import { testTTSProvider } from './synthesize-speech';

export function registerSpeechHandlers(): void {
  handle(IPC_CHANNELS.TTS_GET_CONFIG, readTTSConfigCompat);
  handle(IPC_CHANNELS.TTS_SET_CONFIG, writeTTSConfigCompat);
  handle(IPC_CHANNELS.TTS_GET_AUDIO, getAudioDataUrl);
  handle(IPC_CHANNELS.TTS_GET_PROVIDER_SETTINGS, readTTSProviderSettings);
  handle(IPC_CHANNELS.TTS_SAVE_PROVIDER, saveProviderRuntime);
  handle(IPC_CHANNELS.TTS_SET_ACTIVE_PROVIDER, setActiveProvider);
  handle(IPC_CHANNELS.TTS_TEST_PROVIDER, testTTSProvider);
}
