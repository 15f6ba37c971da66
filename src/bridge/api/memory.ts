/*
 * Offers a page the stored memories: editing, searching and recalling them, their configuration,
 * and two calls that try out embeddings. Every member is a bare request whose arguments go on as
 * given.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

/**
 * Only `request` is taken, as there are no events: a page learns how a dream run stands by calling
 * `memoryDreamStatus`, once for each answer it wants.
 */
export function createMemoryApi({ request }: Transport) {
  return {
    memoryList: request(IPC_CHANNELS.MEMORY_LIST),
    memoryCreate: request(IPC_CHANNELS.MEMORY_CREATE),
    memoryUpdate: request(IPC_CHANNELS.MEMORY_UPDATE),
    memoryDelete: request(IPC_CHANNELS.MEMORY_DELETE),
    memoryToggle: request(IPC_CHANNELS.MEMORY_TOGGLE),
    memoryBulkCreate: request(IPC_CHANNELS.MEMORY_BULK_CREATE),
    memoryGetContext: request(IPC_CHANNELS.MEMORY_GET_CONTEXT),
    memorySearch: request(IPC_CHANNELS.MEMORY_SEARCH),
    memoryRecall: request(IPC_CHANNELS.MEMORY_RECALL),
    memoryReindex: request(IPC_CHANNELS.MEMORY_REINDEX),
    memoryDreamRun: request(IPC_CHANNELS.MEMORY_DREAM_RUN),
    memoryDreamStatus: request(IPC_CHANNELS.MEMORY_DREAM_STATUS),
    memoryGetConfig: request(IPC_CHANNELS.MEMORY_GET_CONFIG),
    memorySetConfig: request(IPC_CHANNELS.MEMORY_SET_CONFIG),
    memoryMigrateFromJson: request(IPC_CHANNELS.MEMORY_MIGRATE_FROM_JSON),
    embeddingTest: request(IPC_CHANNELS.EMBEDDING_TEST),
    embeddingProbeDims: request(IPC_CHANNELS.EMBEDDING_PROBE_DIMS),
  };
}
