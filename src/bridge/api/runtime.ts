/*
 * Joins the agent's settings, its sessions and the system prompt in one group of calls, with
 * events for token usage, compaction and the queue. Most members pass their arguments on
 * unchanged; the four written as arrow functions collect theirs in a record.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

/**
 * The settings and system prompt members match those of `createAgentSettingsApi` in name and
 * channel, so a change to one belongs in both.
 */
export function createRuntimeApi({ on, request }: Transport) {
  return {
    getBashYoloMode: request(IPC_CHANNELS.BASH_YOLO_GET),
    // Binds the channel anew on each call, because the boolean has to be wrapped as `{ enabled }`
    // before it is sent.
    setBashYoloMode: (enabled: boolean) => request(IPC_CHANNELS.BASH_YOLO_SET)({ enabled }),
    getSubagentEnabled: request(IPC_CHANNELS.SUBAGENT_ENABLED_GET),
    setSubagentEnabled: (enabled: boolean) => request(IPC_CHANNELS.SUBAGENT_ENABLED_SET)({ enabled }),
    getCompactThreshold: request(IPC_CHANNELS.COMPACT_THRESHOLD_GET),
    setCompactThreshold: (value: number) => request(IPC_CHANNELS.COMPACT_THRESHOLD_SET)({ value }),
    getLangfuseConfig: request(IPC_CHANNELS.LANGFUSE_GET_CONFIG),
    setLangfuseConfig: request(IPC_CHANNELS.LANGFUSE_SET_CONFIG),
    sessionCreate: request(IPC_CHANNELS.AI_SESSION_CREATE),
    sessionList: request(IPC_CHANNELS.AI_SESSION_LIST),
    sessionLoad: request(IPC_CHANNELS.AI_SESSION_LOAD),
    sessionDelete: request(IPC_CHANNELS.AI_SESSION_DELETE),
    sessionRename: request(IPC_CHANNELS.AI_SESSION_RENAME),
    sessionCompact: request(IPC_CHANNELS.AI_SESSION_COMPACT),
    sessionGetCompaction: request(IPC_CHANNELS.AI_SESSION_GET_COMPACTION),
    // Two positional arguments become one record: `sessionSteer('entry', 'Shorter')` sends `{
    // entryId: 'entry', reason: 'Shorter' }`. Both are strings, so the compiler does not notice
    // when they are swapped.
    sessionSteer: (entryId: string, reason: string) => request(IPC_CHANNELS.AI_STEER)({ entryId, reason }),
    systemPromptGetMeta: request(IPC_CHANNELS.SYSTEM_PROMPT_GET_META),
    systemPromptGetSection: request(IPC_CHANNELS.SYSTEM_PROMPT_GET_SECTION),
    systemPromptSaveSection: request(IPC_CHANNELS.SYSTEM_PROMPT_SAVE_SECTION),
    systemPromptResetSection: request(IPC_CHANNELS.SYSTEM_PROMPT_RESET_SECTION),
    systemPromptGetDefaults: request(IPC_CHANNELS.SYSTEM_PROMPT_GET_DEFAULTS),

    onTokenUsage: on(IPC_CHANNELS.AI_TOKEN_USAGE),
    onCompactDone: on(IPC_CHANNELS.AI_COMPACT_DONE),
    onCompactState: on(IPC_CHANNELS.AI_COMPACT_STATE),
    onSessionQueueUpdate: on(IPC_CHANNELS.AI_QUEUE_UPDATE),
  };
}
