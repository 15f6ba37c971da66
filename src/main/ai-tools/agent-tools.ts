import type { AgentTool, BeforeToolCall } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import { BUILT_IN_TOOLS, findTool, type ToolService } from '../../shared/built-in-tools';
import { FAILURES } from '../../shared/failures';
import { isImageProviderReady } from '../../shared/image-provider-links';
import { RELEASE_FEATURES } from '../../shared/release-features';
import type { ToolCatalogEntry } from '../../shared/types/chat';
import type { HilAnswer } from '../../shared/types/messages';
import { backgroundTaskManager } from '../bash/background-tasks';
import { getShellSession } from '../bash/bash-session';
import type { PendingAnswers } from '../ipc/wait-for-answer';
import { mcpManager } from '../mcp/mcp-manager';
import { getMcpAgentTools } from '../mcp/mcp-tools';
import { getMemorySystemConfig } from '../memory/memory-settings';
import { getMemoryDb } from '../memory/store/memory-db';
import { chooseChatModel } from '../model/choose-model';
import type { ModelSetting } from '../model/model-access';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import {
  getDisabledBuiltinTools,
  getImageGenConfig,
  getProviders,
  getSearchConfig,
  getSubagentEnabled,
} from '../settings/config-store';
import { describeSurroundings } from '../subagent/surroundings';
import { getVaultPath } from '../vault/current-vault';
import { SubagentMemory } from '../vault/files/seen-files';
import { expectChanges, getIndexer } from '../vault/open-index';
import { isSearchReady } from '../web-search/web-search-service';
import { createAskUserTool } from './ask-user-tool';
import { createBashTool } from './bash-tool';
import { callFrom } from './calling-session';
import { createCanvasTool, publishCanvasTool, readCanvasTool, updateCanvasTool } from './canvas-tools';
import { captureUrlTool } from './capture-url-tool';
import { checkTaskTool } from './check-task-tool';
import { createDeliverableTool } from './create-deliverable-tool';
import { editFileTool } from './edit-file-tool';
import { fetchUrlTool } from './fetch-url-tool';
import { generateImageTool } from './generate-image-tool';
import { globTool } from './glob-tool';
import { createGoalTool } from './goal-tools';
import { grepTool } from './grep-tool';
import { listFilesTool } from './list-files-tool';
import { memoryDrillTool, saveMemoryTool } from './memory-tools';
import { queryVaultDbTool } from './query-vault-db-tool';
import { readNoteContentTool } from './read-note-tool';
import { renderChartTool } from './render-chart-tool';
import { setSessionTitleTool } from './session-title-tool';
import { createSetProjectTool, type ProjectAnswer } from './set-project-tool';
import {
  createSkillTool,
  updateSkillTool,
  deleteSkillTool,
  listSkillsTool,
  loadSkillTool,
  snapshotSkillTool,
} from './skill-tools';
import { createSpawnSubagentTool } from './spawn-subagent-tool';
import { textToSpeechTool } from './text-to-speech-tool';
import { webSearchTool } from './web-search-tool';
import { writeFileTool } from './write-file-tool';

/** The context that an agent run passes to its tools. */
export interface ToolRun {
  /** Shows questions, confirmations and the output of commands. */
  window: EventSink;
  pendingHilResponses: PendingAnswers<HilAnswer | null>;
  /** Without it, the conversation cannot be moved to another project. */
  pendingProjectConfirms?: PendingAnswers<ProjectAnswer>;
  /** Without it, the agent can neither name the conversation nor set its goal. */
  session?: MarigroveSessionManager;
  /** Nobody is at the window, as in a chat app or a task. */
  isUnattended?: boolean;
  /** The conversation's id, under which its shell session keeps the working directory; empty without one. */
  sessionKey: string;
  /** The run's own approval hook, because commands of sub-agents need the same confirmation. */
  beforeToolCall: BeforeToolCall;
  /** The model of the conversation, which its sub-agents use as well: its texts may be meant for no other service. */
  model?: ModelSetting;
  /** Called with the tokens of each sub-agent that has ended. */
  onSubagentTokens?: (tokens: number) => void;
  /** How long the conversation is by now. */
  countUsedTokens?: () => number;
}

/** The available tools, in a stable order, so that endpoints can reuse their prompt cache. */
export const getAgentTools = (run: ToolRun): AgentTool[] => getFilteredAgentTools(run);

/** `selected` limits the tools of the run, but not those of its sub-agents; absent or empty means all. */
export function getFilteredAgentTools(run: ToolRun, selected: readonly string[] = []): AgentTool[] {
  expectChanges(); // the person may have moved a folder just before the question
  const disabled = getDisabledBuiltinTools();
  const ready = getReadiness();
  const isThere = (service: ToolService | undefined) => !service || ready[service];
  const builtIn = builtInTools(run)
    .filter((tool) => tool !== undefined)
    .filter(({ name }) => isThere(findTool(name)?.service) && !disabled.includes(name));
  const fromServers = getMcpAgentTools(mcpManager.getEnabledTools(), (...call) =>
    mcpManager.callTool(...call),
  );
  const forSubagents = getSubagentEnabled() ? [subagentTool(run, builtIn)] : [];
  const tools = [...[...builtIn, ...fromServers].map(callFrom(run.session)), ...forSubagents];
  return selected.length === 0 ? tools : tools.filter(({ name }) => selected.includes(name));
}

/** Refuses the calls of a tool that the person has switched off since the run began. A goal may run for hours. */
export const unlessSwitchedOff =
  (next: BeforeToolCall): BeforeToolCall =>
  async (call) =>
    isSwitchedOff(call.name) ? { block: true, reason: FAILURES.toolSwitchedOff.text } : next(call);

const isSwitchedOff = (name: string): boolean =>
  name === 'spawn_subagent' // has a setting of its own
    ? !getSubagentEnabled()
    : [...getDisabledBuiltinTools(), ...mcpManager.getDisabledTools()].includes(name);

function builtInTools(run: ToolRun): (AgentTool | undefined)[] {
  const { window, pendingHilResponses, pendingProjectConfirms, session, sessionKey } = run;
  backgroundTaskManager.setSender(window);
  const initialFolder = session?.getShellFolder() ?? (getVaultPath() || process.cwd());
  const shell = getShellSession(sessionKey, initialFolder, (cwd) => session?.setShellFolder(cwd));
  return [
    queryVaultDbTool,
    readNoteContentTool,
    memoryDrillTool,
    saveMemoryTool,
    textToSpeechTool,
    generateImageTool,
    webSearchTool,
    fetchUrlTool,
    writeFileTool,
    editFileTool,
    listFilesTool,
    globTool,
    grepTool,
    createBashTool(window, shell),
    checkTaskTool,
    listSkillsTool,
    loadSkillTool,
    createSkillTool,
    updateSkillTool,
    snapshotSkillTool,
    deleteSkillTool,
    createCanvasTool,
    readCanvasTool,
    updateCanvasTool,
    publishCanvasTool,
    createDeliverableTool,
    captureUrlTool,
    renderChartTool,
    createAskUserTool(window, pendingHilResponses, sessionKey),
    pendingProjectConfirms === undefined ? undefined : createSetProjectTool(window, pendingProjectConfirms),
    session && !keepsName(session) ? setSessionTitleTool : undefined,
    session && createGoalTool,
  ];
}

/** Chats of a phone and runs of a task have names by which people know them, also when somebody goes on at the desk. */
function keepsName(session: MarigroveSessionManager): boolean {
  const { channelInfo, scheduledJobId } = session.getLastSessionMeta() ?? {};
  return Boolean(channelInfo ?? scheduledJobId);
}

/** A sub-agent works for the conversation above it, whose goal, title, project and outputs are not its own. */
const OF_THE_CONVERSATION = ['create_goal', 'set_session_title', 'set_project', 'create_deliverable'];

/** Sub-agents get the other enabled built-in tools. */
const subagentTool = (
  { window, beforeToolCall, onSubagentTokens, countUsedTokens, session, isUnattended, model }: ToolRun,
  tools: AgentTool[],
): AgentTool =>
  createSpawnSubagentTool({
    sender: window,
    beforeToolCall,
    onTokens: onSubagentTokens,
    countUsedTokens,
    getTools: () =>
      tools
        .filter(({ name }) => !OF_THE_CONVERSATION.includes(name))
        .map(callFrom(session, new SubagentMemory())),
    describeSurroundings: () => describeSurroundings({ session, isUnattended }),
    getConfig: () => {
      const { providerId, modelId, contextWindow } = model ?? chooseChatModel() ?? NO_MODEL;
      return { providerId, modelId, contextWindow };
    },
  });

const NO_MODEL: ModelSetting = { providerId: '', modelId: 'google/gemini-2.5-flash' };

/** Not cached, so that a provider that was just set up adds its tool to the next message. */
const getReadiness = (): Record<ToolService, boolean> => ({
  noteIndex: getIndexer() !== undefined,
  memory: getMemoryDb() !== null && getMemorySystemConfig().enabled,
  images: getImageGenConfig().providers.some((provider) => isImageProviderReady(provider, getProviders())),
  search: isSearchReady(getSearchConfig()),
  inbox: RELEASE_FEATURES.inbox,
  subagents: getSubagentEnabled(),
});

/** The tools for a message for which a person has picked some. Empty means all, as it does for the run. */
export function withNeededTools(picked: readonly string[] = []): string[] {
  const needed = picked.map((name) => findTool(name)?.along ?? []);
  return needed.includes('any') ? [] : [...picked, ...needed.flat()];
}

/** The built-in tools with their Chinese names; a window says them in its own language. */
export function getToolCatalog(): ToolCatalogEntry[] {
  const ready = getReadiness();
  return BUILT_IN_TOOLS.map(({ name, category, label, description, service }) => ({
    name,
    label: label.zh,
    description: description.zh,
    category,
    isAvailable: !service || ready[service],
  }));
}
