/*
 * Connects the requests about the pet with its settings, its library, its chat items and its
 * window. Handlers that change something store it first and then send the new state to the pet
 * window, so that the window shows what is stored.
 */
import { PET_POINTER_AREAS } from '../../shared/internal-channels';
import { IPC_CHANNELS, PET_SHOW_MAIN_WINDOW } from '../../shared/ipc-channels';
import { handle, handleFrom } from '../ipc/handle';
import { getMainWindow } from '../ipc/main-window';
import { getPetConfig, setPetConfig } from '../settings/config-store';
import { showMainWindow } from '../window/tray';
import { askCompanion } from './companion-line';
import { getPetChatState, isPetChatItem, petChatItems, storePetChatItem } from './pet-chat-items';
import { importPetDirectory, listPetLibrary } from './pet-library';
import {
  closePetWindow,
  createPetWindow,
  getPetLibraryState,
  sendPetChatState,
  sendPetLibraryState,
} from './pet-window';

export function registerPetHandlers(): void {
  handle(IPC_CHANNELS.PET_GET_CONFIG, getPetConfig);
  handle(IPC_CHANNELS.PET_SET_CONFIG, (config) => {
    setPetConfig(config);
    // Goes by the config in the request, not the stored one: a request without `enabled` closes
    // the window.
    if (config.enabled) {
      createPetWindow();
      sendPetLibraryState();
    } else {
      closePetWindow();
    }
    return true;
  });
  handle(IPC_CHANNELS.PET_LIST, () => listPetLibrary(getPetConfig()));
  handle(IPC_CHANNELS.PET_IMPORT, (rootPath: unknown) => {
    if (typeof rootPath !== 'string' || !rootPath.trim()) throw new Error('Pet import path is required.');
    // The import runs before anything is stored, so if it throws, the settings stay as they were.
    setPetConfig(importPetDirectory(getPetConfig(), rootPath));
    if (getPetConfig().enabled) createPetWindow();
    sendPetLibraryState();
    return getPetLibraryState();
  });
  handle(PET_SHOW_MAIN_WINDOW, () => {
    const window = getMainWindow();
    if (window) showMainWindow(window);
    return true;
  });
  handleFrom(PET_POINTER_AREAS, (window, areas) => window.setPointerAreas(areas));

  handle(IPC_CHANNELS.PET_CHAT_UPDATE, (item: unknown) => {
    if (!isPetChatItem(item)) return false;
    // The sender is also handed over as a function, while the call below sends the state that
    // already includes this item.
    storePetChatItem(item, sendPetChatState);
    sendPetChatState();
    return true;
  });
  handle(IPC_CHANNELS.PET_CHAT_GET_STATE, getPetChatState);
  // Without an id the whole list is cleared.
  handle(IPC_CHANNELS.PET_CHAT_CLEAR, (id = '') => {
    if (id) petChatItems.delete(id);
    else petChatItems.clear();
    sendPetChatState();
    return true;
  });
  handle(IPC_CHANNELS.PET_CHAT, askCompanion);
}
