/*
 * Connects a page with the pet: its chat, its configuration and its library. The chat state can be
 * asked for with `petGetChatState` and followed with `onPetChatState`. `PET_SHOW_MAIN_WINDOW`
 * stands outside the channel table, so index.test.ts adds it by hand.
 */
import { IPC_CHANNELS, PET_SHOW_MAIN_WINDOW } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createPetApi({ on, request }: Transport) {
  return {
    petChat: request(IPC_CHANNELS.PET_CHAT),
    petGetConfig: request(IPC_CHANNELS.PET_GET_CONFIG),
    petSetConfig: request(IPC_CHANNELS.PET_SET_CONFIG),
    petList: request(IPC_CHANNELS.PET_LIST),
    petImport: request(IPC_CHANNELS.PET_IMPORT),
    petShowMainWindow: request(PET_SHOW_MAIN_WINDOW),
    petChatUpdate: request(IPC_CHANNELS.PET_CHAT_UPDATE),
    petGetChatState: request(IPC_CHANNELS.PET_CHAT_GET_STATE),
    petChatClear: request(IPC_CHANNELS.PET_CHAT_CLEAR),

    onPetChatState: on(IPC_CHANNELS.PET_CHAT_STATE),
    onPetLibraryState: on(IPC_CHANNELS.PET_LIBRARY_STATE),
  };
}
