import { Agent, type AgentState, type AgentTool, type BeforeToolCall } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import type { Message } from '../../platform/llm';
import { FAILURES, textOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { randomLetters } from '../../shared/random-letters';
import type { TokenCounts } from '../../shared/types/stream-events';
import { messageOf } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { openTrace } from '../langfuse/open-trace';
import { traceAgent } from '../langfuse/trace-agent';
import type { LangfuseTrace } from '../langfuse/tracer';
import { askOnce } from '../model/ask-once';
import { buildCustomModel, resolveProviderConfig, type ModelSetting } from '../model/model-access';
import { modelStreamOf, UNATTENDED_PATIENCE_MS } from '../model/model-stream';
import { CONTEXT_WINDOW_USAGE_CAP, countNextRequest } from '../model/token-estimation';
import { limitResultsFor } from '../tool-results/limit-tool-result';
import { callIdOf, followSubagent } from './follow-subagent';
import { keepEvents } from './keep-events';
import { mapWithConcurrency } from './map-with-concurrency';
import {
  filterTools,
  getAgentDefinition,
  resolveModelName,
  type AgentDefinition,
  type ParsingAgent,
} from './registry';

/** How many sub-agents of one batch work at the same time. */
export const MAX_CONCURRENT_SUBAGENTS = 5;

const DEFAULT_MAX_TURNS = 10;
const TRACED_MESSAGES = 8;
/** A stopped agent may still end its last tool call, but the run above waits for no result longer than 250 ms. */
const STOP_MS = 100;
/** How long it waits for its model: half of what the call of the tool may take. */
const PATIENCE_MS = 5 * 60_000;

export type SubagentModel = Pick<ModelSetting, 'providerId' | 'modelId' | 'contextWindow'>;

export interface SubagentTask {
  agentType: string;
  prompt: string;
  /** Tells it from others in the window. */
  name?: string;
}

/** What a sub-agent inherits from the run that starts it. */
export interface SubagentParent {
  /** Id of the tool call that starts the sub-agent. */
  toolCallId: string;
  /** The window that shows its work. */
  sender: EventSink;
  /** All tools of the run, anew for each sub-agent; the agent definition filters them. */
  getTools: () => readonly AgentTool[];
  config: SubagentModel;
  /** Added to the system prompt of each sub-agent. */
  surroundings?: string;
  /** The run's own approval hook, because risky commands need the same confirmation here. */
  beforeToolCall: BeforeToolCall;
  /** Called with the sum of its tokens when it has ended. */
  onTokens?: (tokens: number) => void;
  /** Stops the sub-agent at once. */
  signal: AbortSignal;
}

export interface SubagentResult {
  subagentId: string;
  success: boolean;
  /** All text that it wrote, even when it failed later. */
  output: string;
  turns: number;
  toolCalls: number;
  tokenUsage?: TokenCounts;
  error?: string;
  /** The files and canvases that it has made or changed. */
  made?: string[];
  /** What it had done, when it did not finish. */
  calls?: string;
}

/** Runs one task with a sub-agent in a context of its own. Its errors are part of the result, not thrown. */
export async function executeSubagent(task: SubagentTask, parent: SubagentParent): Promise<SubagentResult> {
  const subagentId = `sub-${Date.now()}-${randomLetters(6)}`;
  const { prompt } = task;
  const { toolCallId } = parent;
  const signal = AbortSignal.any([parent.signal]); // its own, or five at once are too many listeners for Node.js
  const definition = getAgentDefinition(task.agentType);
  const { agentType, maxTurns = DEFAULT_MAX_TURNS } = definition;
  const model = resolveModelName(parent.config, definition);
  const setting = { ...parent.config, modelId: model };
  const trace = openTrace({
    name: 'subagent.execute',
    model,
    provider: resolveProviderConfig(setting).baseURL,
    input: { agentType, prompt },
    metadata: { operation: 'subagent', agentType, maxTurns, subagentId },
  });
  const { sender, forget } = keepEvents(parent.sender);
  sender.send(IPC_CHANNELS.AI_SUBAGENT_START, {
    subagentId,
    toolCallId,
    agentType,
    agentName: task.name || agentType,
    prompt,
    maxTurns,
    model,
    startedAt: Date.now(),
  });

  const agent = createAgent(subagentId, definition, setting, parent);
  traceAgent(agent, trace, () => {
    const { messages, systemPrompt } = agent.state;
    return { input: { messages: messages.slice(-TRACED_MESSAGES), systemPromptLength: systemPrompt.length } };
  });
  const work = followSubagent(agent, { subagentId, toolCallId, agentType, maxTurns, sender, signal });
  const stop = () => agent.abort();
  signal.addEventListener('abort', stop);
  const ended = agent.prompt(prompt).then(() => agent.state.errorMessage, messageOf);
  const failure = (await endsWithin(STOP_MS, ended, signal)) ? await ended : undefined;
  signal.removeEventListener('abort', stop);
  forget();

  const { turns, toolCalls, calls } = work;
  const reason = signal.aborted ? whyStopped(signal) : failure;
  const error = turns > maxTurns ? textOf(FAILURES.turnsUsedUp, { n: maxTurns }) : reason;
  const made = calls.listOutputs();
  const summary = {
    subagentId,
    success: !error,
    turns,
    toolCalls,
    error,
    tokenUsage: sumTokenUsage(agent.state.messages),
  };
  parent.onTokens?.(summary.tokenUsage?.total ?? 0);
  const result: SubagentResult = { ...summary, output: work.output || FAILURES.subagentSilent.text };
  if (made.length > 0) result.made = made;
  if (error && toolCalls > 0) result.calls = calls.listCalls();
  endTrace(trace, result);
  sender.send(IPC_CHANNELS.AI_SUBAGENT_DONE, summary);
  return result;
}

const whyStopped = ({ reason }: AbortSignal): string =>
  reason instanceof DOMException && reason.name === 'TimeoutError'
    ? FAILURES.subagentOutOfTime.text
    : FAILURES.aborted.text;

function endTrace(trace: LangfuseTrace, { success, output, turns, toolCalls, error }: SubagentResult): void {
  if (!success) return trace.fail(error);
  trace.endGeneration({ output: { role: 'assistant', content: output, toolCalls }, metadata: { turns } });
  trace.endTrace({ text: output, turns, toolCalls });
}

function createAgent(
  subagentId: string,
  definition: AgentDefinition,
  setting: ModelSetting,
  { getTools, beforeToolCall, surroundings }: SubagentParent,
): Agent {
  const state: AgentState = {
    model: buildCustomModel(setting),
    systemPrompt: [definition.getSystemPrompt(), surroundings].filter(Boolean).join('\n'),
    tools: filterTools(
      getTools().map((tool) => tool.fork?.() ?? tool),
      definition,
    ).map((tool) => ({
      ...tool,
      execute: (id, ...call) => tool.execute(callIdOf(subagentId, id), ...call),
    })),
    messages: [],
  };
  return new Agent(state, {
    stream: modelStreamOf(setting, { getPatienceMs: () => PATIENCE_MS }),
    // Its context is never compacted, so each result gets a share of what is left.
    limitResult: (result, call) => limitResultsFor(roomLeft(state))(result, call),
    beforeToolCall: (call) => beforeToolCall({ ...call, id: callIdOf(subagentId, call.id) }),
  });
}

const roomLeft = (state: AgentState): number =>
  state.model.contextWindow * CONTEXT_WINDOW_USAGE_CAP - countNextRequest(state);

/** Runs several tasks in parallel; the results are in the order of the tasks. */
export async function executeSubagentsBatch(
  tasks: readonly SubagentTask[],
  parent: SubagentParent,
): Promise<{ results: SubagentResult[]; totalDurationSeconds: number }> {
  const startedAt = performance.now();
  const outcomes = await mapWithConcurrency(tasks, MAX_CONCURRENT_SUBAGENTS, async (task) =>
    parent.signal.aborted ? notRun(whyStopped(parent.signal)) : executeSubagent(task, parent),
  );
  const results = outcomes.map((outcome) =>
    outcome.status === 'fulfilled'
      ? outcome.value
      : notRun(textOf(FAILURES.subagentNotStarted, { reason: messageOf(outcome.reason) })),
  );
  return { results, totalDurationSeconds: (performance.now() - startedAt) / 1000 };
}

const notRun = (error: string): SubagentResult => ({
  subagentId: '',
  success: false,
  output: '',
  turns: 0,
  toolCalls: 0,
  error,
});

/** Sends a single prompt with an agent's system prompt, without tools, and parses the answer. */
export async function runSubAgentInternal<Output>(
  definition: ParsingAgent<Output>,
  prompt: string,
  config: SubagentModel,
  signal: AbortSignal,
): Promise<Output> {
  const question = {
    config: { ...config, modelId: resolveModelName(config, definition) },
    system: definition.getSystemPrompt(),
    prompt,
    signal,
    patienceMs: UNATTENDED_PATIENCE_MS,
  };
  return definition.outputParser(await askOnce(question));
}

/** Undefined when the endpoint reported no usage. */
export function sumTokenUsage(messages: readonly Message[]): TokenCounts | undefined {
  const sum: TokenCounts = { input: 0, output: 0, total: 0 };
  for (const message of messages) {
    if (message.role !== 'assistant' || !message.usage) continue;
    const { input, output, totalTokens } = message.usage;
    sum.input += input;
    sum.output += output;
    sum.total += totalTokens || input + output;
  }
  return sum.total > 0 ? sum : undefined;
}
