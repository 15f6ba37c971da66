/*
 * Connects the pet with its chat, its settings and its library of packages. State can be asked for
 * once and then followed through events of the same type, so a window that opens late can still
 * catch up.
 */
import { event, request } from '../channel';
import type { StreamChatConfig } from '../types/chat';
import type { PetChatItem, PetChatState, PetLibraryState, PetPackage } from '../types/pet';
import type { PetConfig } from '../types/settings';

/**
 * PET_CHAT takes plain strings without roles. PET_CHAT_CLEAR works without an id too, so an id
 * that is undefined by accident is a valid call.
 */
export const PET_CHANNELS = {
  PET_CHAT: request<[payload: { messages: string[]; config: StreamChatConfig }], string>('pet:chat'),
  PET_GET_CONFIG: request<[], PetConfig>('pet:get-config'),
  PET_SET_CONFIG: request<[config: Partial<PetConfig>], boolean>('pet:set-config'),
  PET_LIST: request<[], PetPackage[]>('pet:list'),
  PET_IMPORT: request<[rootPath: string], PetLibraryState>('pet:import'),
  PET_CHAT_UPDATE: request<[item: PetChatItem], boolean>('pet:chat-update'),
  PET_CHAT_GET_STATE: request<[], PetChatState>('pet:chat-get-state'),
  PET_CHAT_CLEAR: request<[id?: string], boolean>('pet:chat-clear'),

  PET_CHAT_STATE: event<PetChatState>('pet:chat-state'),
  PET_LIBRARY_STATE: event<PetLibraryState>('pet:library-state'),
};
