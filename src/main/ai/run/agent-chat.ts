import { randomUUID } from 'node:crypto';

import {
  Agent,
  endsSilently,
  type AgentOptions,
  type AgentTool,
  type BeforeToolCall,
} from '../../../platform/agent';
import type { EventSink } from '../../../platform/desktop/types';
import { type Message, type Usage, type UserMessage } from '../../../platform/llm';
import { FAILURES, errorOf } from '../../../shared/failures';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import { getFilteredAgentTools, unlessSwitchedOff } from '../../ai-tools/agent-tools';
import { createBashSecurityHook } from '../../bash/bash-security';
import { failureOf, isPursuingGoal, pursueGoal } from '../../goal/goal-runtime';
import { traceAgent } from '../../langfuse/trace-agent';
import { log } from '../../logging/logger';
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
import { getAutoCompactTokenThreshold } from '../../settings/config-store';
import { limitResultsFor } from '../../tool-results/limit-tool-result';
import { dependsOnModel, findNeedlessCompactions } from '../compaction/opened-history';
import { RunCompaction } from '../compaction/run-compaction';
import { buildContextFromSession, type PlainMessage } from '../context/context-messages';
import type { ProcessedImage } from '../context/images';
import { withAttached } from '../context/sent-files';
import { describeCall, endChatTrace, openChatTrace } from './chat-trace';
import { followAgent, type TextDeltaListener } from './follow-agent';
import { LiveMessage } from './live-message';
import type { PendingReplies } from './pending-replies';
import { withoutRefusedParts } from './refused-parts';
import { withRoom } from './with-room';

const logger = log.scope('ai-agent');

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
  /** Stored in place of an empty question, which a typed command may leave. */
  typedText?: string;
  config: ModelSetting;
  systemPrompt: string;
  /** Put before the question and never stored. */
  perTurnContext?: string;
  /** Stored beside the question. The model gets their paths, also with later questions. */
  sent?: SentFiles;
  /** The pictures among them. Only for models with vision. */
  images?: readonly Pick<ProcessedImage, 'path' | 'base64' | 'mimeType'>[];
  replies: PendingReplies;
  /** Called when the conversation holds the question. The model gets it when this has ended. */
  onQuestionStored?: () => void | Promise<void>;
  /** Nobody can answer the questions of the agent. */
  isUnattended?: boolean;
  /** With this, the run waits minutes for a model that does not answer for now, and says when that begins and ends. */
  onWaiting?: (isWaiting: boolean) => void;
  /** Absent or empty means every tool. */
  selectedTools?: readonly string[];
  /** Id of the message that the window already shows for the answer. */
  assistantMessageId?: string;
  onTextDelta?: TextDeltaListener;
  /** Called when the question is answered. With a goal, the run then goes on. */
  onAnswered?: () => void;
}

/**
 * Answers one request. Resolves when the agent has answered or was aborted, and rejects otherwise; the conversation can
 * continue in both cases. The caller has to send the final event of the stream.
 */
export async function runAgentChat(chat: AgentChat): Promise<void> {
  const { sender, session, config } = chat;
  const { signal, sessionId } = chat.run;
  const beforeToolCall = unlessSwitchedOff(
    createBashSecurityHook(
      sender,
      chat.replies.pendingBashConfirms,
      { id: sessionId, question: questionOf(chat)?.content ?? '' },
      signal,
    ),
  );
  let spentTokens = 0;
  await awaitMcpTools(signal);
  const tools = toolsOf(
    chat,
    beforeToolCall,
    (tokens) => (spentTokens += tokens),
    () => countNextRequest(agent.state),
  );
  const prompt = promptOf(chat);

  // The order matters: stored before the compaction, the question would be summarised; stored before the context is
  // built, it would be sent twice.
  const questionTokens = estimateMessageTokens({ content: prompt });
  const overheadTokens = estimateSystemOverhead({ systemPrompt: chat.systemPrompt, tools });
  const opened = session && findNeedlessCompactions(session, config, questionTokens + overheadTokens);
  // Somebody who has just asked wants to know soon what is wrong. A goal is pursued while nobody looks.
  let hasAnswered = false;
  const isAlone = () => chat.onWaiting !== undefined || (hasAnswered && isPursuingGoal(session));
  const getPatienceMs = () => (isAlone() ? UNATTENDED_PATIENCE_MS : undefined);
  const compaction = new RunCompaction({ sender, session, model: config, signal, opened, getPatienceMs });
  let context = await buildContext(chat, opened);
  const expected = estimateContext(chat, context, tools) + questionTokens;
  if (await compaction.makeRoomFor(expected, { isWorking: false }))
    context = await buildContext(chat, opened);
  await storeQuestion(chat);

  const live = new LiveMessage(sender, sessionId, chat.assistantMessageId, !chat.isUnattended);
  if (signal.aborted) return live.end('done');

  const trace = openChatTrace(chat);
  let usage: Usage | undefined;
  /** The size of the context as the window shows it. */
  let used = 0;
  const { onWaiting, isUnattended } = chat;
  const calls = modelStreamOf(config, { takenIds: callIds, getPatienceMs, onWaiting, isUnattended });
  const stream = withRoom(withoutRefusedParts(calls, prompt), {
    compaction,
    rebuildContext: () => {
      [usage, used] = [undefined, 0]; // they counted messages that are now compacted
      return buildContext(chat, opened);
    },
    getState: () => agent.state,
    question: prompt,
    askedText: questionOf(chat)?.content ?? '',
    getShellFolder: () => session?.getShellFolder(),
  });
  const agent = createAgent(chat, context, tools, beforeToolCall, stream);
  traceAgent(agent, trace, () => describeCall(agent));
  if (sessionId) activeChatRuns.start(sessionId, agent);

  const onTurn = (counted?: Usage) => {
    hasAnswered = true;
    usage = counted ?? usage;
    const reported = counted ? tokensOf(counted) : 0;
    spentTokens += reported;
    used = reported || countNextRequest(agent.state);
    sender.send(IPC_CHANNELS.AI_TOKEN_USAGE, { sessionId, used, total: getAutoCompactTokenThreshold() });
  };
  const work = followAgent(agent, { live, session, onTextDelta: chat.onTextDelta, onTurn });

  try {
    if (!config.modelId) throw errorOf(FAILURES.noModel);
    await agent.prompt(prompt);
    const failure = failureOf(agent.state.messages);
    if (failure) throw new Error(failure);
    const isEmpty = !work.textDeltas && !work.toolCalls; // thoughts alone are folded away
    if (isEmpty && !signal.aborted) throw errorOf(FAILURES.emptyAnswer);
    if (!signal.aborted) chat.onAnswered?.();
    if (session) {
      const { providerId, modelId: modelName } = config;
      await pursueGoal({
        agent,
        session,
        sender,
        providerId,
        modelName,
        signal,
        countTokens: () => spentTokens,
        isAwaited: () => activeChatRuns.isAwaited(sessionId),
      });
    }
    if (!chat.isUnattended && endsSilently(agent.state.messages)) throw errorOf(FAILURES.silentAfterTools);
    if (used > 0) storeUsage(chat, used, usage);
    // The answer is complete: a compaction that fails now is a notice in the window, not an error of the answer.
    await compaction.makeRoomFor(countNextRequest(agent.state), { isWorking: false }).catch(() => {});
  } catch (error) {
    live.end('error');
    trace.fail(error);
    throw error;
  }

  logger.debug('complete:', work);
  endChatTrace(trace, live.text, work, usage);
  live.end('done');
}

function createAgent(
  { config, systemPrompt }: AgentChat,
  messages: Message[],
  tools: AgentTool[],
  beforeToolCall: BeforeToolCall,
  stream: AgentOptions['stream'],
): Agent {
  const model = buildCustomModel(config);
  const agent: Agent = new Agent({
    model,
    systemPrompt,
    tools,
    messages,
    stream,
    beforeToolCall,
    limitResult: (result, call) =>
      limitResultsFor(model.contextWindow, countNextRequest(agent.state))(result, call),
    toolTimeLimitMs: TOOL_TIME_LIMIT_MS,
  });
  return agent;
}

function toolsOf(
  { run, sender, session, config: model, replies, isUnattended, selectedTools }: AgentChat,
  beforeToolCall: BeforeToolCall,
  onSubagentTokens: (tokens: number) => void,
  countUsedTokens: () => number,
) {
  const shown = { ...replies, window: sender, beforeToolCall };
  const toolRun = {
    ...shown,
    session,
    isUnattended,
    sessionKey: run.sessionId,
    model,
    onSubagentTokens,
    countUsedTokens,
  };
  return getFilteredAgentTools(toolRun, selectedTools);
}

const tokensOf = ({ totalTokens, input, output }: Usage): number => totalTokens || input + output;

const questionOf = ({ messages }: AgentChat): PlainMessage | undefined =>
  messages.findLast(({ role }) => role === 'user');

const buildContext = (chat: AgentChat, opened?: ReadonlySet<string>): Promise<Message[]> =>
  buildContextFromSession(chat.session, chat.messages, questionOf(chat), chat.config, opened);

function promptOf(chat: AgentChat): UserMessage['content'] {
  const { perTurnContext, images = [], sent = {} } = chat;
  const unseen = new Set(sent.images?.map(({ path }) => path));
  for (const { path } of images) unseen.delete(path);
  const question = withAttached(questionOf(chat)?.content ?? '', [sent], (path) => !unseen.has(path));
  const text = perTurnContext ? `${perTurnContext}\n\n${question}` : question;
  if (images.length === 0) return text;
  const pictures = images.map(({ base64: data, mimeType }) => ({ type: 'image' as const, data, mimeType }));
  return [{ type: 'text', text }, ...pictures];
}

/** Prefers the token count that the endpoint reported last time, because it is more exact than an estimate. */
function estimateContext(
  { session, systemPrompt, config }: AgentChat,
  context: Message[],
  tools: AgentTool[],
) {
  const last = session?.getLastRealUsage();
  const isComparable = last && (isSameModel(last, config) || !dependsOnModel(session?.getEntries() ?? []));
  if (isComparable && last.inputTokens) return last.inputTokens;
  return estimateMessagesTokens(context) + estimateSystemOverhead({ systemPrompt, tools });
}

/**
 * Stores the question and sends it to the windows that did not ask it. A question with images only is stored too,
 * because windows compare the number of messages to detect what is missing in the file.
 */
async function storeQuestion(chat: AgentChat): Promise<void> {
  const question = questionOf(chat);
  if (!question) return;
  const text = question.content || chat.typedText || '';
  chat.session?.appendUserMessage(text, chat.sent);
  await chat.onQuestionStored?.();
  const { sessionId } = chat.run;
  if (!text || !sessionId) return;
  chat.sender.send(IPC_CHANNELS.CONVERSATION_SNAPSHOT_UPDATE, {
    sessionId,
    message: { id: randomUUID(), role: 'user', parts: [{ type: 'text', text }], createdAt: Date.now() },
    status: 'streaming',
  });
}

/** Stores the token usage for the next request, and for the window that opens the conversation again. */
function storeUsage({ session, config }: AgentChat, totalTokens: number, usage?: Usage): void {
  const { providerId, modelId } = config;
  try {
    session?.appendRealUsage({ inputTokens: usage?.input ?? 0, totalTokens, providerId, modelId });
  } catch (error) {
    logger.warn('Failed to persist real usage for baseline:', error);
  }
}
