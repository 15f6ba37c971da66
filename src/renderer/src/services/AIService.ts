import type {
  ConnectionTestResult,
  ModelMessage,
  StreamChatConfig,
  StreamChatContext,
} from '../../../shared/types/chat';
import type {
  BashOutputChunk,
  StreamDonePayload,
  StreamSource,
  StreamToolCallPayload,
  StreamToolResultPayload,
  TaskCompletedPayload,
} from '../../../shared/types/stream-events';
import { createLogger } from '../lib/logger';

const logger = createLogger('AIService');

export interface ChatTurn extends StartedTurn {
  messages: ModelMessage[];
  /** The model at the moment of sending; by default, the one that is selected now. */
  config?: StreamChatConfig;
  context?: StreamChatContext;
}

/** A turn that the main process has started itself, for a queued message. */
export interface StartedTurn {
  sessionId: string;
  /** The id of the empty message that will hold the answer. It tells the runs of one conversation apart. */
  assistantMessageId: string;
}

/** Callbacks for the stream events of one run, in their order. */
interface ChatTurnListener {
  onDelta: (chunk: string) => void;
  onReasoning: (chunk: string) => void;
  /** A `ClassifiedAIError` when the run failed, any other value when it could not start. */
  onError: (error: unknown) => void;
  onToolCall: (payload: StreamToolCallPayload) => void;
  onToolResult: (payload: StreamToolResultPayload) => void;
  /** These two events arrive from all conversations and name no run: match them by the id of the tool call. */
  onBashOutput: (payload: BashOutputChunk) => void;
  onTaskCompleted: (payload: TaskCompletedPayload) => void;
}

/** "stopped": aborted by the person, even if part of the answer had arrived. */
type ChatTurnOutcome = 'done' | 'stopped' | 'failed';

interface ChatRun {
  sessionId: string;
  isStopped: boolean;
}

/** The window's only chat client. It and its runs outlive every screen. */
export class AIService {
  #config: StreamChatConfig;
  readonly #runs = new Set<ChatRun>();

  constructor(config: StreamChatConfig) {
    this.#config = config;
  }

  get config(): StreamChatConfig {
    return { ...this.#config };
  }

  /** For the turns to come. */
  updateConfig(config: StreamChatConfig): void {
    this.#config = config;
  }

  /**
   * Runs one turn, and resolves when it is done, failed or stopped; never rejects. The engine queues the turns of a
   * conversation and runs one at a time. A started turn is only followed.
   */
  async streamChat(
    turn: ChatTurn | StartedTurn,
    listener: Partial<ChatTurnListener>,
  ): Promise<ChatTurnOutcome> {
    const run: ChatRun = { sessionId: turn.sessionId, isStopped: false };
    this.#runs.add(run);
    const { config } = this;
    const start = async () => 'messages' in turn && window.api.aiStreamChat({ config, ...turn });
    const outcome = await followRun(turn, listener, start);
    this.#runs.delete(run);
    return outcome === 'done' && run.isStopped ? 'stopped' : outcome;
  }

  /** Aborts the running turn of this conversation, and those in its queue. */
  async abort(sessionId: string): Promise<void> {
    this.noteStop(sessionId);
    await window.api.aiAbort(sessionId);
  }

  /** For turns that the main process aborts itself. */
  noteStop(sessionId: string): void {
    for (const run of this.#runs) run.isStopped ||= run.sessionId === sessionId;
  }

  /** A connection test: sends a short request to the model and measures the latency. */
  testConnection(): Promise<ConnectionTestResult> {
    return window.api.aiTestConnection(this.#config);
  }
}

function followRun(
  turn: StartedTurn,
  listener: Partial<ChatTurnListener>,
  start: () => Promise<unknown>,
): Promise<'done' | 'failed'> {
  const { api } = window;
  const isOwn = (event: StreamSource | StreamDonePayload) =>
    event.assistantMessageId === turn.assistantMessageId;

  return new Promise((resolve) => {
    const end = (outcome: 'done' | 'failed', error?: unknown) => {
      for (const unsubscribe of subscriptions.splice(0)) unsubscribe();
      if (outcome === 'failed') listener.onError?.(error);
      resolve(outcome);
    };
    // Subscribes before the request, so that no early event is lost.
    const subscriptions = [
      api.onAIStreamReasoning((event) => isOwn(event) && listener.onReasoning?.(event.chunk)),
      api.onAIStreamChunk((event) => isOwn(event) && listener.onDelta?.(event.chunk)),
      api.onAIStreamToolCall((event) => isOwn(event) && listener.onToolCall?.(event)),
      api.onAIStreamToolResult((event) => isOwn(event) && listener.onToolResult?.(event)),
      api.onAIBashOutputStream((event) => listener.onBashOutput?.(event)),
      api.onTaskCompleted((event) => listener.onTaskCompleted?.(event)),
      api.onAIStreamDone((event) => isOwn(event) && end('done')),
      api.onAIStreamError((event) => isOwn(event) && end('failed', event.error)),
    ];
    start().catch((error: unknown) => {
      logger.error('invoke error:', error);
      if (subscriptions.length > 0) end('failed', error);
    });
  });
}
