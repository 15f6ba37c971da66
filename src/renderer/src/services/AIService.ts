import type {
  ConnectionTestResult,
  ModelMessage,
  StreamChatConfig,
  StreamChatContext,
  StreamChatRequest,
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

export interface ChatTurn {
  messages: ModelMessage[];
  context?: StreamChatContext;
  sessionId: string;
  /** The empty message that waits for the answer: by it a run is told apart from others of its conversation. */
  assistantMessageId: string;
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
  sessionId: string;
  isStopped: boolean;
}

/** The window's one chat client. It outlives every screen, and so do the runs that it waits for. */
export class AIService {
  #config: StreamChatConfig;
  readonly #runs = new Set<ChatRun>();

  constructor(config: StreamChatConfig) {
    this.#config = config;
  }

  /** For the turns to come. */
  updateConfig(config: StreamChatConfig): void {
    this.#config = config;
  }

  /**
   * Lets the agent answer, and resolves when it has answered, failed or been stopped; never rejects. A conversation is
   * answered once at a time: the engine keeps what comes meanwhile, and answers it afterwards.
   */
  async streamChat(turn: ChatTurn, listener: ChatTurnListener): Promise<ChatTurnOutcome> {
    const run: ChatRun = { sessionId: turn.sessionId, isStopped: false };
    this.#runs.add(run);
    const outcome = await followRun({ ...turn, config: { ...this.#config } }, listener);
    this.#runs.delete(run);
    return outcome === 'done' && run.isStopped ? 'stopped' : outcome;
  }

  /** Stops what is being answered in this conversation, and what still waits for it. */
  async abort(sessionId: string): Promise<void> {
    for (const run of this.#runs) run.isStopped ||= run.sessionId === sessionId;
    await window.api.aiAbort(sessionId);
  }

  /** Asks the model for a word and takes the time. */
  testConnection(): Promise<ConnectionTestResult> {
    return window.api.aiTestConnection(this.#config);
  }
}

function followRun(
  request: ChatTurn & StreamChatRequest,
  listener: ChatTurnListener,
): Promise<'done' | 'failed'> {
  const { api } = window;
  const isOwn = (event: StreamSource | StreamDonePayload) =>
    event.assistantMessageId === request.assistantMessageId;

  return new Promise((resolve) => {
    const end = (outcome: 'done' | 'failed', error?: unknown) => {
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
      api.onAIStreamDone((event) => isOwn(event) && end('done')),
      api.onAIStreamError((event) => isOwn(event) && end('failed', event.error)),
    ];
    api.aiStreamChat(request).catch((error: unknown) => {
      logger.error('invoke error:', error);
      if (subscriptions.length > 0) end('failed', error);
    });
  });
}
