/*
 * Offers a page the agent's settings: bash and subagent switches, the compact threshold, the
 * Langfuse configuration and the sections of the system prompt. The getters and the prompt members
 * are the functions that `request` returns for a channel, so their arguments go on unchanged;
 * three setters build a record first.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createAgentSettingsApi({ request }: Transport) {
  return {
    getBashYoloMode: request(IPC_CHANNELS.BASH_YOLO_GET),
    // Takes a bare boolean but sends a record: `setBashYoloMode(true)` puts `{ enabled: true }` on
    // the channel.
    setBashYoloMode: (enabled: boolean) => request(IPC_CHANNELS.BASH_YOLO_SET)({ enabled }),
    getSubagentEnabled: request(IPC_CHANNELS.SUBAGENT_ENABLED_GET),
    setSubagentEnabled: (enabled: boolean) => request(IPC_CHANNELS.SUBAGENT_ENABLED_SET)({ enabled }),
    getCompactThreshold: request(IPC_CHANNELS.COMPACT_THRESHOLD_GET),
    // The key here is `value`, not `enabled`: 5000 goes out as `{ value: 5000 }`, with no range
    // applied.
    setCompactThreshold: (value: number) => request(IPC_CHANNELS.COMPACT_THRESHOLD_SET)({ value }),
    getLangfuseConfig: request(IPC_CHANNELS.LANGFUSE_GET_CONFIG),
    setLangfuseConfig: request(IPC_CHANNELS.LANGFUSE_SET_CONFIG),
    systemPromptGetMeta: request(IPC_CHANNELS.SYSTEM_PROMPT_GET_META),
    systemPromptGetSection: request(IPC_CHANNELS.SYSTEM_PROMPT_GET_SECTION),
    systemPromptSaveSection: request(IPC_CHANNELS.SYSTEM_PROMPT_SAVE_SECTION),
    systemPromptResetSection: request(IPC_CHANNELS.SYSTEM_PROMPT_RESET_SECTION),
    systemPromptGetDefaults: request(IPC_CHANNELS.SYSTEM_PROMPT_GET_DEFAULTS),
  };
}
