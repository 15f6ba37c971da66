/*
 * Names the IPC channels through which agent options and system prompt sections are read and
 * changed, and ties each name to its arguments and answer. The types exist only for the compiler:
 * a value that crosses at run time is not checked against them.
 */
import { request } from '../channel';
import type { LangfuseConfig } from '../types/settings';
import type { SectionMeta } from '../types/system-prompt';

/**
 * The yolo, subagent and threshold setters take a record, while their getters answer with the bare
 * value: read true, but send { enabled: true }. The Langfuse setter accepts some of the fields,
 * its getter promises all of them.
 */
export const AGENT_SETTINGS_CHANNELS = {
  BASH_YOLO_GET: request<[], boolean>('bash:yolo-get'),
  BASH_YOLO_SET: request<[record: { enabled: boolean }], boolean>('bash:yolo-set'),
  SUBAGENT_ENABLED_GET: request<[], boolean>('subagent:enabled-get'),
  SUBAGENT_ENABLED_SET: request<[record: { enabled: boolean }], boolean>('subagent:enabled-set'),
  COMPACT_THRESHOLD_GET: request<[], number>('compact:threshold-get'),
  COMPACT_THRESHOLD_SET: request<[record: { value: number }], boolean>('compact:threshold-set'),
  LANGFUSE_GET_CONFIG: request<[], LangfuseConfig>('langfuse:get-config'),
  LANGFUSE_SET_CONFIG: request<[config: Partial<LangfuseConfig>], boolean>('langfuse:set-config'),
  SYSTEM_PROMPT_GET_META: request<[], SectionMeta[]>('system-prompt:get-meta'),
  SYSTEM_PROMPT_GET_SECTION: request<[sectionId: string], string | null>('system-prompt:get-section'),
  SYSTEM_PROMPT_SAVE_SECTION: request<[sectionId: string, content: string], boolean>(
    'system-prompt:save-section',
  ),
  SYSTEM_PROMPT_RESET_SECTION: request<[sectionId: string], boolean>('system-prompt:reset-section'),
  SYSTEM_PROMPT_GET_DEFAULTS: request<[], Record<string, string>>('system-prompt:get-defaults'),
};
