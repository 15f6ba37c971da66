import { setMaxListeners } from 'node:events';

import { FAILURES, errorOf } from '../../shared/failures';
import { startStopwatch } from '../../shared/stopwatch';
import { isRecord, messageOf } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import {
  emptyAnswer,
  type AnswerDelta,
  type AnswerEvent,
  type AssistantMessage,
  type Message,
  type ModelContext,
  type ModelRecord,
  type TextBlock,
  type ToolCallBlock,
  type ToolResultMessage,
  type UserMessage,
} from '../llm';
import { fitArguments } from './fit-arguments';
import { correctNames } from './known-names';
import { RepeatedCalls } from './repeated-calls';
import { isAnswerDue, isSilent, reminderOfSilence } from './silence';
import type { AgentTool, AgentToolResult, CallingAnswer } from './tool';
import { CallFilter, takeWrittenCalls } from './written-calls';

/** What an agent works on. */
export interface AgentState {
  model: ModelRecord;
  systemPrompt: string;
  tools: AgentTool[];
  /** The whole conversation. May be replaced between two prompts, and by `stream` before it answers. */
  messages: Message[];
  /** Why the last prompt failed or was stopped. */
  errorMessage?: string;
}

export interface AgentOptions {
  /** Makes one call of the model. It should end soon when the signal fires, as `streamChat` does. */
  stream: (
    model: ModelRecord,
    context: ModelContext,
    options: { signal: AbortSignal },
  ) => AsyncIterable<AnswerEvent>;
  beforeToolCall?: BeforeToolCall;
  /** Shortens what a tool returns or throws, before the model and the listeners get it. */
  limitResult?: LimitResult;
  /** Timeout of each tool call: its abort signal fires, the agent itself goes on. */
  toolTimeLimitMs?: number;
}

/** Called before a tool runs, e.g. to ask for permission. When it blocks the call, the model reads the reason. */
export type BeforeToolCall = (call: {
  id: string;
  name: string;
  args: Record<string, unknown>;
  tool: AgentTool;
  /** See `CallingAnswer`. */
  isWritten?: boolean;
}) => Promise<{ block: true; reason: string } | undefined>;

/** `callCount` is the number of tool calls in the same answer of the model. */
export type LimitResult = (
  result: AgentToolResult,
  call: { toolCallId: string; toolName: string; callCount: number },
) => AgentToolResult;

export type AgentEvent =
  | { type: 'turn_start' }
  | { type: 'message_update'; update: AnswerDelta }
  | { type: 'message_end'; message: AssistantMessage }
  | {
      type: 'tool_execution_start';
      toolCallId: string;
      toolName: string;
      args: Record<string, unknown>;
    }
  | {
      type: 'tool_execution_end';
      toolCallId: string;
      toolName: string;
      result: AgentToolResult;
      isError: boolean;
    }
  | { type: 'turn_end'; message: AssistantMessage; toolResults: ToolResultMessage[] };

const SAME_RESULT: TextBlock = {
  type: 'text',
  text: '\n\n(The same call with the same result as before. Do something else, or answer.)',
  isForModel: true,
};

/** Grace period after an abort, in which a tool may still return its result. After it, the agent no longer waits. */
const GRACE_MS = 250;
/** The same after the timeout of one tool, which may need longer to end what it has started. */
const TIMEOUT_GRACE_MS = 10_000;

export class Agent {
  readonly #options: AgentOptions;
  readonly #listeners = new Set<(event: AgentEvent) => void>();
  /** Aborts the running prompt. */
  #run: AbortController | undefined;
  #repeated = new RepeatedCalls();
  /** Whether the model has said nothing to the result of a tool, and is asked once more. */
  #isReminded = false;

  constructor(
    readonly state: AgentState,
    options: AgentOptions,
  ) {
    this.#options = options;
  }

  /** Calls the listener synchronously for every event; what it throws ends the prompt. Returns how to unsubscribe. */
  subscribe(listener: (event: AgentEvent) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /**
   * Runs turns until the model answers without tool calls. A failed model call does not throw: the last message and
   * `state.errorMessage` hold the error.
   */
  async prompt(content: UserMessage['content']): Promise<void> {
    if (this.#run) throw new Error('The agent is still busy with its last prompt');
    const run = new AbortController();
    setMaxListeners(0, run.signal); // any number of tools may run in parallel, and Node.js would warn of a leak
    this.#run = run;
    this.#repeated = new RepeatedCalls();
    this.#isReminded = false;
    this.state.errorMessage = undefined;
    this.state.messages.push({ role: 'user', content, timestamp: Date.now() });
    try {
      while (await this.#turn(run.signal));
    } finally {
      this.#run = undefined;
    }
  }

  /** Aborts the model call and the tools, so that the prompt ends soon. Does nothing while the agent is idle. */
  abort(): void {
    this.#run?.abort();
  }

  /** One turn: an answer of the model and its tool calls. Returns whether another turn follows. */
  async #turn(stopped: AbortSignal): Promise<boolean> {
    this.#emit({ type: 'turn_start' });
    const message = await this.#askModel(stopped);
    const { messages, tools } = this.state;
    const isWritten = takeWrittenCalls(message, tools);
    for (const block of message.content) if (block.type === 'toolCall') correctNames(block, tools);
    this.#isReminded = !this.#isReminded && isSilent(message) && isAnswerDue(messages, tools);
    messages.push(message);
    this.#emit({ type: 'message_end', message });
    const toolResults = await this.#runCalls(message, isWritten, stopped);
    messages.push(...toolResults);
    this.#emit({ type: 'turn_end', message, toolResults });
    if (message.stopReason === 'toolUse' && stopped.aborted) {
      Object.assign(message, { stopReason: 'aborted', errorMessage: FAILURES.aborted.text });
    } else if (message.stopReason === 'toolUse' && this.#repeated.isLoop) {
      Object.assign(message, { stopReason: 'error', errorMessage: FAILURES.callLoop.text });
    }
    this.state.errorMessage = message.errorMessage;
    return message.stopReason === 'toolUse' || this.#isReminded;
  }

  async #askModel(signal: AbortSignal): Promise<AssistantMessage> {
    const { model, systemPrompt, tools, messages } = this.state;
    if (signal.aborted)
      return { ...emptyAnswer(model), stopReason: 'aborted', errorMessage: FAILURES.aborted.text };
    const context = { systemPrompt, tools, messages: [...messages] };
    if (this.#isReminded) context.messages.push(...reminderOfSilence(model));
    const filter = new CallFilter(tools);
    const showText = (delta: string, partial: AssistantMessage) => {
      if (delta) this.#emit({ type: 'message_update', update: { type: 'text_delta', delta, partial } });
    };
    for await (const event of this.#options.stream(model, context, { signal })) {
      if (event.type === 'text_delta') {
        showText(filter.add(event.delta), event.partial);
        continue;
      }
      const isDone = event.type === 'done';
      showText(filter.release(), isDone ? event.message : event.partial);
      if (isDone) return event.message;
      this.#emit({ type: 'message_update', update: event });
    }
    throw new Error('The stream of the model ended without a message');
  }

  /** Returns a result even for a tool call that was not run, because endpoints reject a history that lacks one. */
  async #runCalls(
    message: AssistantMessage,
    isWritten: boolean,
    stopped: AbortSignal,
  ): Promise<ToolResultMessage[]> {
    const results: Promise<ToolResultMessage>[] = [];
    const calls = message.content.filter((block) => block.type === 'toolCall');
    const isWanted = message.stopReason === 'toolUse';
    const answer = { callCount: calls.length, isWritten };
    for (const call of calls) {
      const tool = this.state.tools.find(({ name }) => name === call.name);
      if (!tool?.parallel) await Promise.all(results);
      const result = this.#runCall(call, tool, { isWanted, answer, stopped });
      results.push(result);
      if (!tool?.parallel) await result;
    }
    await Promise.allSettled(results);
    return Promise.all(results);
  }

  async #runCall(
    call: ToolCallBlock,
    tool: AgentTool | undefined,
    { isWanted, answer, stopped }: { isWanted: boolean; answer: CallingAnswer; stopped: AbortSignal },
  ): Promise<ToolResultMessage> {
    const { id: toolCallId, name: toolName } = call;
    this.#emit({ type: 'tool_execution_start', toolCallId, toolName, args: call.arguments });
    let result: AgentToolResult;
    let isError = false;
    const duration = startStopwatch();
    try {
      if (!isWanted || stopped.aborted || this.#repeated.isLoop) throw errorOf(FAILURES.notRun);
      if (!tool) throw errorOf(FAILURES.noTool, { name: toolName, names: this.#toolNames() });
      result = await withGracePeriod(stopped, this.#execute(call, tool, { answer, stopped }), GRACE_MS);
    } catch (error) {
      isError = true;
      const text = messageOf(error);
      result = { content: [{ type: 'text', text }], details: {} };
    }
    const isRepeated = this.#repeated.add(toolName, call.arguments, result, duration());
    result = this.#options.limitResult?.(result, { toolCallId, toolName, ...answer }) ?? result;
    this.#emit({ type: 'tool_execution_end', toolCallId, toolName, result, isError });
    const { details } = result;
    const content = isRepeated ? [...result.content, SAME_RESULT] : result.content;
    return { role: 'toolResult', toolCallId, toolName, content, details, isError, timestamp: Date.now() };
  }

  #toolNames = (): string => this.state.tools.map(({ name }) => name).join(', ');

  async #execute(
    call: ToolCallBlock,
    tool: AgentTool,
    { answer, stopped }: { answer: CallingAnswer; stopped: AbortSignal },
  ): Promise<AgentToolResult> {
    if (call.partialArgs !== undefined) {
      throw errorOf(FAILURES.brokenArguments, { reason: jsonProblem(call.partialArgs) });
    }
    const args = fitArguments(tool, call.arguments);
    const { id, name } = call;
    const { isWritten } = answer;
    const verdict = await this.#options.beforeToolCall?.({ id, name, args, tool, isWritten });
    if (verdict?.block) throw new Error(verdict.reason);
    if (stopped.aborted) throw errorOf(FAILURES.notRun); // permission was granted only after the abort

    // Each call has its own abort signal, detached when the call ends: a later abort must not stop what the tool left
    // running in the background.
    const own = new AbortController();
    const stop = () => own.abort();
    stopped.addEventListener('abort', stop);
    const { toolTimeLimitMs } = this.#options;
    const timer = toolTimeLimitMs && setTimeout(() => own.abort(timeoutError()), toolTimeLimitMs);
    try {
      const work = tool.execute(call.id, args, own.signal, answer);
      return await withGracePeriod(own.signal, work, TIMEOUT_GRACE_MS);
    } finally {
      clearTimeout(timer);
      stopped.removeEventListener('abort', stop);
    }
  }

  #emit(event: AgentEvent): void {
    try {
      for (const listener of this.#listeners) listener(event);
    } catch (error) {
      this.abort(); // other tools may be running in parallel, and nobody would receive their results
      throw error;
    }
  }
}

/** By its name, a tool can tell its timeout from a stop. `AbortSignal.timeout` has the same. */
const timeoutError = () => new DOMException('The time limit of the tool call was reached', 'TimeoutError');

function jsonProblem(text: string): string {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? 'it has no object "arguments"' : `it is a ${typeof value}`;
  } catch (error) {
    return messageOf(error);
  }
}

/** Waits for a tool call; after an abort only for the grace period, and then rejects. */
async function withGracePeriod<T>(stopped: AbortSignal, work: Promise<T>, graceMs: number): Promise<T> {
  if (await endsWithin(graceMs, work, stopped)) return work;
  throw errorOf(FAILURES.stoppedCall);
}
