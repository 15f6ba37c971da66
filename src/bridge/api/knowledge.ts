/*
 * Binds a page's calls for memories, embeddings, skills and incubating to their channels.
 * Arguments pass through unchanged, and the group takes only `request` from the transport, as it
 * has no events.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createKnowledgeApi({ request }: Transport) {
  // The memory and embedding members have the same names and channels as those of
  // `createMemoryApi`, so a change to one of them belongs in both places. In one object with that
  // group, the later spread would win. `incubatingProgress` and `memoryDreamStatus` are requests,
  // not subscriptions: each call gives one answer, and a page that wants to follow the work has to
  // ask again.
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
    skillList: request(IPC_CHANNELS.SKILL_LIST),
    skillLoad: request(IPC_CHANNELS.SKILL_LOAD),
    skillCreate: request(IPC_CHANNELS.SKILL_CREATE),
    skillUpdate: request(IPC_CHANNELS.SKILL_UPDATE),
    skillDelete: request(IPC_CHANNELS.SKILL_DELETE),
    skillUpdateMeta: request(IPC_CHANNELS.SKILL_UPDATE_META),
    skillBatchClassify: request(IPC_CHANNELS.SKILL_BATCH_CLASSIFY),
    skillAutoClassify: request(IPC_CHANNELS.SKILL_AUTO_CLASSIFY),
    incubatingGet: request(IPC_CHANNELS.INCUBATING_GET),
    incubatingSet: request(IPC_CHANNELS.INCUBATING_SET),
    incubatingProgress: request(IPC_CHANNELS.INCUBATING_PROGRESS),
    skillVersionsList: request(IPC_CHANNELS.SKILL_VERSIONS_LIST),
    skillVersionsRestore: request(IPC_CHANNELS.SKILL_VERSIONS_RESTORE),
  };
}
