import type {
  ConnectionTestResult,
  ModelMessage,
  StreamChatConfig,
  StreamChatContext,
  StreamChatRequest,
} from '../../../shared/types/chat';
import type {
  BashOutputChunk,
  StreamSource,
  StreamToolCallPayload,
  StreamToolResultPayload,
  TaskCompletedPayload,
} from '../../../shared/types/stream-events';
import { createLogger } from '../lib/logger';

const logger = createLogger('AIService');

export interface ChatTurn {
  messages: ModelMessage[];
  context?: StreamChatContext;
  sessionId: string;
  /** The empty message that waits for the answer. */
  assistantMessageId?: string;
}

/** Hears what one run reports, in order. */
interface ChatTurnListener {
  onDelta: (chunk: string) => void;
  onReasoning: (chunk: string) => void;
  /** Classified when the run itself failed, anything when it could not even begin. */
  onError: (error: unknown) => void;
  onToolCall: (payload: StreamToolCallPayload) => void;
  onToolResult: (payload: StreamToolResultPayload) => void;
  /** These two come from all conversations: only the id of the tool call tells whose they are. */
  onBashOutput: (payload: BashOutputChunk) => void;
  onTaskCompleted: (payload: TaskCompletedPayload) => void;
}

/** "stopped": by the person, whatever the run had said until then. */
type ChatTurnOutcome = 'done' | 'stopped' | 'failed';

interface ChatRun {
  isStopped: boolean;
  ended?: Promise<ChatTurnOutcome>;
}

/** The window's one chat client. It outlives every screen, and so do the runs that it waits for. */
export class AIService {
  #config: StreamChatConfig;
  /** By session, in the order in which they were sent: the first is being answered, the others wait for it. */
  readonly #runs = new Map<string, ChatRun[]>();

  constructor(config: StreamChatConfig) {
    this.#config = config;
  }

  /** For the turns to come. */
  updateConfig(config: StreamChatConfig): void {
    this.#config = config;
  }

  /**
   * Lets the agent answer, and resolves when it has answered, failed or been stopped; never rejects. A conversation is
   * answered once at a time: its events name only the session, so those of two runs could not be told apart.
   */
  async streamChat(turn: ChatTurn, listener: ChatTurnListener): Promise<ChatTurnOutcome> {
    const { sessionId } = turn;
    const request = { ...turn, config: { ...this.#config } };
    const run: ChatRun = { isStopped: false };
    const earlier = this.#runsOf(sessionId);
    this.#runs.set(sessionId, [...earlier, run]);

    const start = () => followRun(request, listener, run);
    const before = earlier.at(-1)?.ended;
    run.ended = before ? before.then(start) : start();
    const outcome = await run.ended;

    const others = this.#runsOf(sessionId).filter((other) => other !== run);
    if (others.length > 0) this.#runs.set(sessionId, others);
    else this.#runs.delete(sessionId);
    return outcome;
  }

  /** Stops what is being answered in this conversation, and what still waits for it. */
  async abort(sessionId: string): Promise<void> {
    for (const run of this.#runsOf(sessionId)) run.isStopped = true;
    await window.api.aiAbort(sessionId);
  }

  /** Asks the model for a word and takes the time. */
  testConnection(): Promise<ConnectionTestResult> {
    return window.api.aiTestConnection(this.#config);
  }

  #runsOf(sessionId: string): ChatRun[] {
    return this.#runs.get(sessionId) ?? [];
  }
}

function followRun(
  request: StreamChatRequest & { sessionId: string },
  listener: ChatTurnListener,
  run: ChatRun,
): Promise<ChatTurnOutcome> {
  const { api } = window;
  const { sessionId } = request;

  // A run counts its events from 1. Higher ones before that are the last words of another that has just been stopped.
  let hasBegun = false;
  const isOwn = (source: StreamSource) => {
    if (source.sessionId !== sessionId) return false;
    hasBegun ||= !(source.seq > 1);
    return hasBegun;
  };

  return new Promise((resolve) => {
    const end = (outcome: ChatTurnOutcome, error?: unknown) => {
      for (const unsubscribe of subscriptions.splice(0)) unsubscribe();
      if (outcome === 'failed') listener.onError(error);
      resolve(outcome);
    };
    // All of them before the request: what comes first must not be lost.
    const subscriptions = [
      api.onAIStreamReasoning((event) => isOwn(event) && listener.onReasoning(event.chunk)),
      api.onAIStreamChunk((event) => isOwn(event) && listener.onDelta(event.chunk)),
      api.onAIStreamToolCall((event) => isOwn(event) && listener.onToolCall(event)),
      api.onAIStreamToolResult((event) => isOwn(event) && listener.onToolResult(event)),
      api.onAIBashOutputStream(listener.onBashOutput),
      api.onTaskCompleted(listener.onTaskCompleted),
      api.onAIStreamDone((event) => {
        if (event.sessionId === sessionId) end(run.isStopped ? 'stopped' : 'done');
      }),
      api.onAIStreamError((event) => {
        if (event.sessionId === sessionId) end('failed', event.error);
      }),
    ];
    api.aiStreamChat(request).catch((error: unknown) => {
      logger.error('invoke error:', error);
      if (subscriptions.length > 0) end('failed', error);
    });
    // Stopped while it still waited: the engine keeps the question, but does not answer it.
    if (run.isStopped) void api.aiAbort(sessionId);
  });
}
