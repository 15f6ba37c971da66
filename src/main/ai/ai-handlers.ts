import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { LangfuseConfig } from '../../shared/types/settings';
import { getToolCatalog } from '../ai-tools/agent-tools';
import { handle, handleFrom } from '../ipc/handle';
import { ensureLangfuseBufferInitialized, isTracingOn } from '../langfuse/buffer';
import { log } from '../logging/logger';
import { generateText, testConnection } from '../model/generate-text';
import { activeChatRuns } from '../sessions/active-chat-runs';
import * as settings from '../settings/config-store';
import {
  buildSystemPrompt,
  getDefaultCustomization,
  getSectionMeta,
} from '../system-prompt/build-system-prompt';
import {
  loadCustomization,
  resetSectionCustomization,
  saveSectionCustomization,
} from '../system-prompt/storage';
import { getVaultPath } from '../vault/file-service';
import { answerChatRequest } from './run/chat-request';
import { answerQuestion, confirmCommand, confirmProject } from './run/pending-replies';
import { registerSessionHandlers, requireVaultPath } from './session-handlers';

export function registerAIHandlers(): void {
  handleFrom(IPC_CHANNELS.AI_STREAM_CHAT, answerChatRequest);
  handle(IPC_CHANNELS.AI_ABORT, (sessionId = '') => {
    activeChatRuns.abort(sessionId);
  });
  handle(IPC_CHANNELS.AI_HIL_RESPONSE, answerQuestion);
  handle(IPC_CHANNELS.AI_BASH_CONFIRM_RESPONSE, confirmCommand);
  handle(IPC_CHANNELS.AI_PROJECT_CONFIRM_RESPONSE, confirmProject);

  handle(IPC_CHANNELS.AI_TOOLS_GET_CATALOG, getToolCatalog);
  handle(IPC_CHANNELS.AI_TEST_CONNECTION, testConnection);
  handle(IPC_CHANNELS.AI_GENERATE_TEXT, generateText);

  registerSessionHandlers();
  registerRuntimeSettings();
  registerPromptEditor();
}

function registerRuntimeSettings(): void {
  const stored = <Value>(set: (value: Value) => void, value: Value) => {
    set(value);
    return true;
  };
  handle(IPC_CHANNELS.BASH_YOLO_GET, settings.getBashYoloMode);
  handle(IPC_CHANNELS.BASH_YOLO_SET, ({ enabled }) => stored(settings.setBashYoloMode, enabled));
  handle(IPC_CHANNELS.SUBAGENT_ENABLED_GET, settings.getSubagentEnabled);
  handle(IPC_CHANNELS.SUBAGENT_ENABLED_SET, ({ enabled }) => stored(settings.setSubagentEnabled, enabled));
  handle(IPC_CHANNELS.COMPACT_THRESHOLD_GET, settings.getAutoCompactTokenThreshold);
  handle(IPC_CHANNELS.COMPACT_THRESHOLD_SET, ({ value }) =>
    stored(settings.setAutoCompactTokenThreshold, value),
  );
  handle(IPC_CHANNELS.LANGFUSE_GET_CONFIG, settings.getLangfuseConfig);
  handle(IPC_CHANNELS.LANGFUSE_SET_CONFIG, changeTracing);
}

function changeTracing(changes: Partial<LangfuseConfig>): boolean {
  settings.setLangfuseConfig(changes);
  const config = settings.getLangfuseConfig();
  if (isTracingOn(config)) ensureLangfuseBufferInitialized(config);
  else log.scope('langfuse').debug('Disabled or incomplete config');
  return true;
}

function registerPromptEditor(): void {
  handle(IPC_CHANNELS.SYSTEM_PROMPT_GET_META, getSectionMeta);
  handle(IPC_CHANNELS.SYSTEM_PROMPT_GET_SECTION, async (id) => {
    const vaultPath = getVaultPath();
    if (!vaultPath) return null;
    const { sections } = buildSystemPrompt(await loadCustomization(vaultPath));
    return sections.find((section) => section.id === id)?.content ?? null;
  });
  handle(IPC_CHANNELS.SYSTEM_PROMPT_SAVE_SECTION, async (id, text) => {
    await saveSectionCustomization(requireVaultPath(), id, text);
    return true;
  });
  handle(IPC_CHANNELS.SYSTEM_PROMPT_RESET_SECTION, (id) => resetSectionCustomization(requireVaultPath(), id));
  handle(IPC_CHANNELS.SYSTEM_PROMPT_GET_DEFAULTS, getDefaultCustomization);
}
