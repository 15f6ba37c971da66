/*
 * Binds the channels for skills, their versions and incubating to a transport, as requests that
 * send nothing until they are called.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

/**
 * Takes no `on`, because this object has no subscriptions: even `incubatingProgress` is a request,
 * so a page that wants a newer value has to call it again.
 */
export function createSkillsApi({ request }: Transport) {
  return {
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
