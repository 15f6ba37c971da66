import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';
import { createAiApi } from './ai';
import { createConversationApi } from './conversations';
import { createGoalApi } from './goal';
import { createChannelsApi } from './im-channels';
import { createKnowledgeApi } from './knowledge';
import { createMcpApi } from './mcp';
import { createMediaApi } from './media';
import { createPetApi } from './pet';
import { createRuntimeApi } from './runtime';
import { createScheduleApi } from './schedule';
import { createWorkspaceApi } from './workspace';

/** Everything that a page can ask of the main process, and nothing else. */
export function createApi(transport: Transport, isPetWindow: boolean) {
  const { request } = transport;
  return {
    isPetWindow,
    ...createWorkspaceApi(transport),
    ...createAiApi(transport),
    ...createConversationApi(transport),
    ...createKnowledgeApi(transport),
    canvasCreate: request(IPC_CHANNELS.CANVAS_CREATE),
    canvasRead: request(IPC_CHANNELS.CANVAS_READ),
    canvasUpdate: request(IPC_CHANNELS.CANVAS_UPDATE),
    canvasPublish: request(IPC_CHANNELS.CANVAS_PUBLISH),
    canvasList: request(IPC_CHANNELS.CANVAS_LIST),
    canvasVersions: request(IPC_CHANNELS.CANVAS_VERSIONS),
    canvasVersionRead: request(IPC_CHANNELS.CANVAS_VERSION_READ),
    captureUrl: request(IPC_CHANNELS.CAPTURE_URL),
    ...createRuntimeApi(transport),
    ...createMediaApi(transport),
    ...createPetApi(transport),
    ...createScheduleApi(transport),
    ...createMcpApi(transport),
    ...createGoalApi(transport),
    ...createChannelsApi(transport),
  };
}

export type BridgeApi = ReturnType<typeof createApi>;

export interface FilePathUtils {
  /** Where a dropped or pasted file lies on disk; empty when it lies nowhere. */
  getPathForFile: (file: File) => Promise<string>;
}
