/*
 * Binds three families of calls to their channels: speech, images and the providers for search.
 * Each family can read, save and test its providers and choose the one in use, but under differing
 * names: `ttsSetActiveProvider` stands beside `imageSetDefault` and `searchSetDefault`.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createMediaApi({ request }: Transport) {
  // The `search...` members here deal with providers; building the index and querying it are in
  // note-index.ts. Both groups end up in one flat object, so a new name must not occur in either.
  return {
    ttsGetConfig: request(IPC_CHANNELS.TTS_GET_CONFIG),
    ttsSetConfig: request(IPC_CHANNELS.TTS_SET_CONFIG),
    ttsGetAudio: request(IPC_CHANNELS.TTS_GET_AUDIO),
    ttsGetProviderSettings: request(IPC_CHANNELS.TTS_GET_PROVIDER_SETTINGS),
    ttsSaveProvider: request(IPC_CHANNELS.TTS_SAVE_PROVIDER),
    ttsSetActiveProvider: request(IPC_CHANNELS.TTS_SET_ACTIVE_PROVIDER),
    ttsTestProvider: request(IPC_CHANNELS.TTS_TEST_PROVIDER),
    imageGenerate: request(IPC_CHANNELS.IMAGE_GENERATE),
    imageGetData: request(IPC_CHANNELS.IMAGE_GET_DATA),
    imageGetProviders: request(IPC_CHANNELS.IMAGE_GET_PROVIDERS),
    imageSaveProvider: request(IPC_CHANNELS.IMAGE_SAVE_PROVIDER),
    imageDeleteProvider: request(IPC_CHANNELS.IMAGE_DELETE_PROVIDER),
    imageSetDefault: request(IPC_CHANNELS.IMAGE_SET_DEFAULT),
    imageTestProvider: request(IPC_CHANNELS.IMAGE_TEST_PROVIDER),
    searchGetProviders: request(IPC_CHANNELS.SEARCH_GET_PROVIDERS),
    searchSaveProvider: request(IPC_CHANNELS.SEARCH_SAVE_PROVIDER),
    searchDeleteProvider: request(IPC_CHANNELS.SEARCH_DELETE_PROVIDER),
    searchSetDefault: request(IPC_CHANNELS.SEARCH_SET_DEFAULT),
    searchTestProvider: request(IPC_CHANNELS.SEARCH_TEST_PROVIDER),
    searchResetPresetSkills: request(IPC_CHANNELS.SEARCH_RESET_PRESET_SKILLS),
  };
}
