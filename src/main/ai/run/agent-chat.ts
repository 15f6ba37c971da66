import { randomUUID } from 'node:crypto';

import { Agent, endsSilently, type AgentState, type BeforeToolCall } from '../../../platform/agent';
import type { EventSink } from '../../../platform/desktop/types';
import type { UserMessage } from '../../../platform/llm';
import { FAILURES, errorOf } from '../../../shared/failures';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import { getFilteredAgentTools, unlessSwitchedOff } from '../../ai-tools/agent-tools';
import { createBashSecurityHook } from '../../bash/bash-security';
import { failureOf, isPursuingGoal, pursueGoal } from '../../goal/goal-runtime';
import { traceAgent } from '../../langfuse/trace-agent';
import type { LangfuseTrace } from '../../langfuse/tracer';
import { awaitMcpTools } from '../../mcp/mcp-system';
import { buildCustomModel, isSameModel, type ModelSetting } from '../../model/model-access';
import { modelStreamOf, UNATTENDED_PATIENCE_MS } from '../../model/model-stream';
import {
  countNextRequest,
  estimateMessagesTokens,
  estimateMessageTokens,
  estimateSystemOverhead,
} from '../../model/token-estimation';
import { activeChatRuns, type ActiveChatRun } from '../../sessions/active-chat-runs';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import type { SentFiles } from '../../sessions/session-records';
import { limitResultsFor } from '../../tool-results/limit-tool-result';
import { dependsOnModel, findNeedlessCompactions } from '../compaction/opened-history';
import { RunCompaction } from '../compaction/run-compaction';
import type { PlainMessage } from '../context/context-messages';
import type { ProcessedImage } from '../context/images';
import { withAttached } from '../context/sent-files';
import { describeCall, endChatTrace, openChatTrace } from './chat-trace';
import { beginWork, followAgent, type RunWork, type TextDeltaListener } from './follow-agent';
import { LiveMessage } from './live-message';
import { NOBODY, windowReplies } from './pending-replies';
import { withoutRefusedParts } from './refused-parts';
import { withRoom } from './with-room';

const TOOL_TIME_LIMIT_MS = 10 * 60_000;

/**
 * Ids of all tool calls so far. They must be unique across conversations, because windows match events by the id alone.
 */
const callIds = new Set<string>();

/** One request to the agent, from a window, an IM chat or a scheduled job. */
export interface AgentChat {
  /** The run in the queue of its conversation, from `runInSession`. */
  run: ActiveChatRun;
  /** Gets all events. The run continues when the window is closed. */
  sender: EventSink;
  /** Without a session nothing is stored, and the model only gets `messages`. */
  session?: MarigroveSessionManager;
  /** The last user message is the question. */
  messages: readonly PlainMessage[];
  /** Stored beside the question. The model gets their paths, also with later questions. */
  sent?: SentFiles;
  /** Called when the conversation holds the question, to build what the model gets with it. */
  prepare: () => Promise<Prepared>;
  config: ModelSetting;
  /** Absent or empty means every tool. */
  selectedTools?: readonly string[];
  /** Id of the message that the window already shows for the answer. */
  assistantMessageId?: string;
  /** With this, the run waits minutes for a model that does not answer for now, and says when that begins and ends. */
  onWaiting?: (isWaiting: boolean) => void;
  onTextDelta?: TextDeltaListener;
  /** Called when the question is answered. With a goal, the run then goes on. */
  onAnswered?: () => void;
}

/** What the model gets with a question. */
interface Prepared {
  systemPrompt: string;
  /** Put before the question and never stored. */
  perTurnContext: string;
  /** The pictures among its files. Only for models with vision. */
  images?: readonly Pick<ProcessedImage, 'path' | 'base64' | 'mimeType'>[];
}

/** One request to the model. Its messages are the history, to which the agent adds the question. */
interface AgentRequest {
  state: AgentState;
  /** As it is sent: with its context and its files. */
  question: UserMessage['content'];
  beforeToolCall: BeforeToolCall;
}

/**
 * Answers one request. Resolves when the agent has answered or was aborted, and rejects otherwise; the conversation can
 * continue in both cases. The caller has to send the final event of the stream.
 */
export async function runAgentChat(chat: AgentChat): Promise<void> {
  const { run, sender, assistantMessageId } = chat;
  storeQuestion(chat);
  const live = new LiveMessage(sender, run.sessionId, assistantMessageId, !run.isUnattended);
  const work = beginWork();
  let trace: LangfuseTrace | undefined;
  try {
    const request = await buildRequest(chat, work);
    const compaction = await addHistory(chat, request, work);
    if (run.signal.aborted) return live.end('done');

    trace = openChatTrace(chat, request.state);
    const agent = createAgent(chat, request, compaction, work);
    traceAgent(agent, trace, () => describeCall(agent));
    followAgent(agent, chat, live, work);
    await promptAgent(chat, agent, request.question, work);
    // The answer is complete: a compaction that fails now is a notice in the window, not an error of the answer.
    await compaction.makeRoomFor(countNextRequest(agent.state)).catch(() => {});
  } catch (error) {
    live.end('error');
    trace?.fail(error);
    throw error;
  }
  endChatTrace(trace, live.text, work);
  live.end('done');
}

const questionOf = ({ messages }: AgentChat): string =>
  messages.findLast(({ role }) => role === 'user')?.content ?? '';

/**
 * Stores the question before anything else is done for it, and sends it to the windows that did not ask it. A question with
 * images only is stored too, because windows compare the number of messages to detect what is missing in the file.
 */
function storeQuestion(chat: AgentChat): void {
  const { run, sender, session, sent } = chat;
  const text = questionOf(chat);
  session?.appendUserMessage(text, sent);
  run.isBeingAnswered = true;
  if (!text || !run.sessionId) return;
  sender.send(IPC_CHANNELS.CONVERSATION_SNAPSHOT_UPDATE, {
    sessionId: run.sessionId,
    message: { id: randomUUID(), role: 'user', parts: [{ type: 'text', text }], createdAt: Date.now() },
    status: 'streaming',
  });
}

/** The request without the history. */
async function buildRequest(chat: AgentChat, work: RunWork): Promise<AgentRequest> {
  const { run, sender, session, config } = chat;
  const { systemPrompt, ...context } = await chat.prepare();
  await awaitMcpTools(run.signal);

  const { sessionId, isUnattended, signal } = run;
  const replies = isUnattended ? NOBODY : windowReplies;
  const asked = { id: sessionId, question: questionOf(chat) };
  const beforeToolCall = unlessSwitchedOff(
    createBashSecurityHook(sender, replies.pendingBashConfirms, asked, signal),
  );
  const state: AgentState = { model: buildCustomModel(config), systemPrompt, tools: [], messages: [] };
  const toolRun = {
    ...replies,
    window: sender,
    session,
    isUnattended,
    sessionKey: sessionId,
    beforeToolCall,
    model: config,
    onSubagentTokens: (tokens: number) => (work.tokens += tokens),
    countUsedTokens: () => countNextRequest(state),
  };
  state.tools = getFilteredAgentTools(toolRun, chat.selectedTools);
  return { state, question: contentOf(chat, context), beforeToolCall };
}

/** The question with its context, and with the names and pictures of its files. */
function contentOf(
  chat: AgentChat,
  { perTurnContext, images = [] }: Omit<Prepared, 'systemPrompt'>,
): UserMessage['content'] {
  const { sent = {} } = chat;
  const unseen = new Set(sent.images?.map(({ path }) => path));
  for (const { path } of images) unseen.delete(path);
  const question = withAttached(questionOf(chat), [sent], (path) => !unseen.has(path));
  const text = perTurnContext ? `${perTurnContext}\n\n${question}` : question;
  if (images.length === 0) return text;
  const pictures = images.map(({ base64: data, mimeType }) => ({ type: 'image' as const, data, mimeType }));
  return [{ type: 'text', text }, ...pictures];
}

/** Adds the history to the request, with a summary in place of its older part where all of it would be too long. */
async function addHistory(
  chat: AgentChat,
  { state, question }: AgentRequest,
  work: RunWork,
): Promise<RunCompaction> {
  const { run, sender, session, messages, config } = chat;
  const questionTokens = estimateMessageTokens({ content: question });
  const overheadTokens = questionTokens + estimateSystemOverhead(state);
  const opened = session && findNeedlessCompactions(session, config, overheadTokens);
  const compaction = new RunCompaction({
    sender,
    session,
    messages,
    model: config,
    signal: run.signal,
    opened,
    getPatienceMs: () => patienceOf(chat, work),
  });
  state.messages = await compaction.buildHistory();
  const lastTokens = findLastInput(chat);
  const expected = lastTokens
    ? lastTokens + questionTokens
    : estimateMessagesTokens(state.messages) + overheadTokens;
  if (await compaction.makeRoomFor(expected)) state.messages = await compaction.buildHistory();
  return compaction;
}

/** The tokens of the last request as the endpoint has counted them, which is more exact than an estimate. */
function findLastInput({ session, config }: AgentChat): number | undefined {
  const last = session?.getLastRealUsage();
  const isComparable = last && (isSameModel(last, config) || !dependsOnModel(session?.getEntries() ?? []));
  return isComparable ? last.inputTokens : undefined;
}

/** Somebody who has just asked wants to know soon what is wrong. A goal is pursued while nobody looks. */
function patienceOf({ session, onWaiting }: AgentChat, { hasAnswered }: RunWork): number | undefined {
  const isAlone = onWaiting !== undefined || (hasAnswered && isPursuingGoal(session));
  return isAlone ? UNATTENDED_PATIENCE_MS : undefined;
}

function createAgent(
  chat: AgentChat,
  { state, question, beforeToolCall }: AgentRequest,
  compaction: RunCompaction,
  work: RunWork,
): Agent {
  const { run, session, config, onWaiting } = chat;
  const calls = modelStreamOf(config, {
    takenIds: callIds,
    getPatienceMs: () => patienceOf(chat, work),
    onWaiting,
    isUnattended: run.isUnattended,
  });
  const stream = withRoom(withoutRefusedParts(calls, question), {
    state,
    question,
    askedText: questionOf(chat),
    compaction,
    session,
  });
  const agent = new Agent(state, {
    stream,
    beforeToolCall,
    limitResult: (result, call) =>
      limitResultsFor(state.model.contextWindow, countNextRequest(state))(result, call),
    toolTimeLimitMs: TOOL_TIME_LIMIT_MS,
  });
  if (run.sessionId) activeChatRuns.start(run.sessionId, agent);
  return agent;
}

/** The agent answers the question, and then goes on with the goal of the conversation. */
async function promptAgent(
  { run, sender, session, config, onAnswered }: AgentChat,
  agent: Agent,
  question: UserMessage['content'],
  work: RunWork,
): Promise<void> {
  const { sessionId, signal, isUnattended } = run;
  const { providerId, modelId: modelName } = config;
  if (!modelName) throw errorOf(FAILURES.noModel);
  await agent.prompt(question);
  const failure = failureOf(agent.state.messages);
  if (failure) throw new Error(failure);
  const isEmpty = !work.textDeltas && !work.toolCalls; // thoughts alone are folded away
  if (isEmpty && !signal.aborted) throw errorOf(FAILURES.emptyAnswer);
  if (!signal.aborted) onAnswered?.();
  const countTokens = () => work.tokens;
  const isAwaited = () => activeChatRuns.isAwaited(sessionId);
  if (session)
    await pursueGoal({ agent, session, sender, providerId, modelName, signal, countTokens, isAwaited });
  if (!isUnattended && endsSilently(agent.state.messages)) throw errorOf(FAILURES.silentAfterTools);
}
