/*
 * Puts the bridge object together from one factory per subject, all given the same transport. The
 * result is flat: a page calls `api.searchQuery` without knowing which group it comes from.
 * `BridgeApi` is derived from the return value, so a member added to a group appears in the type
 * by itself.
 */
import type { Transport } from '../transport';
import { createAgentSettingsApi } from './agent-settings';
import { createCanvasApi } from './canvas';
import { createChatApi } from './chat';
import { createConversationsApi } from './conversations';
import { createDesktopApi } from './desktop';
import { createGoalApi } from './goal';
import { createImChannelsApi } from './im-channels';
import { createMcpApi } from './mcp';
import { createMediaApi } from './media';
import { createMemoryApi } from './memory';
import { createNoteIndexApi } from './note-index';
import { createPetApi } from './pet';
import { createScheduleApi } from './schedule';
import { createSessionsApi } from './sessions';
import { createSettingsApi } from './settings';
import { createSkillsApi } from './skills';
import { createVaultApi } from './vault';

/** The bridge object, `window.api`: everything that a page can ask of the main process, and nothing else. */
export function createApi(transport: Transport, isPetWindow: boolean) {
  // Names must be unique across all groups, since a later spread silently replaces an earlier
  // member of the same name. `searchQuery` of the note index and `searchGetProviders` of the media
  // group, for example, share a prefix in this one object.
  return {
    isPetWindow,
    ...createVaultApi(transport),
    ...createNoteIndexApi(transport),
    ...createSettingsApi(transport),
    ...createDesktopApi(transport),
    ...createChatApi(transport),
    ...createSessionsApi(transport),
    ...createAgentSettingsApi(transport),
    ...createConversationsApi(transport),
    ...createMemoryApi(transport),
    ...createSkillsApi(transport),
    ...createCanvasApi(transport),
    ...createMediaApi(transport),
    ...createPetApi(transport),
    ...createScheduleApi(transport),
    ...createMcpApi(transport),
    ...createGoalApi(transport),
    ...createImChannelsApi(transport),
  };
}

export type BridgeApi = ReturnType<typeof createApi>;

/**
 * Not part of what `createApi` returns. The path comes as a promise, so await it before testing
 * for the empty string: the promise itself is always truthy.
 */
export interface FilePathUtils {
  /** The path of a dropped or pasted file; empty when the file is not on disk. */
  getPathForFile: (file: File) => Promise<string>;
}
