import type { EventSink } from '../../../platform/desktop/types';
import type { Message } from '../../../platform/llm';
import { log } from '../../logging/logger';
import type { ModelSetting } from '../../model/model-access';
import { CONTEXT_WINDOW_USAGE_CAP } from '../../model/token-estimation';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { buildContextFromSession, type PlainMessage } from '../context/context-messages';
import { CompactService } from './compact-service';
import { compactionLimitOf } from './compaction-limit';

const logger = log.scope('ai-agent');

interface CompactingRun {
  sender: EventSink;
  /** Without one there is nothing to compact, and the history is in `messages`. */
  session?: MarigroveSessionManager;
  messages: readonly PlainMessage[];
  model: ModelSetting;
  signal: AbortSignal;
  /** Earlier compactions that this model does not need. */
  opened?: ReadonlySet<string>;
  /** How long a summary waits for its model. */
  getPatienceMs: () => number | undefined;
}

/**
 * Automatic compaction during one run, which keeps the conversation within the context window of its model. One that has failed
 * or made no room is not repeated before the model refuses a call.
 */
export class RunCompaction {
  private isFutile = false;
  private hasJustCompacted = false;
  private readonly service: CompactService;

  constructor(private readonly run: CompactingRun) {
    this.service = new CompactService(
      () => run.sender,
      () => run.session,
      run.opened,
    );
  }

  /** What the model gets before the question. */
  buildHistory(): Promise<Message[]> {
    const { session, messages, model, opened } = this.run;
    return buildContextFromSession(session, messages, model, opened);
  }

  /**
   * Compacts when a call of that many tokens would be too long; infinite after the model has refused one. Returns true when the
   * history has to be built again. Rejects when the summary fails and the call does not fit without it.
   */
  async makeRoomFor(tokens: number): Promise<boolean> {
    const { model, signal, getPatienceMs } = this.run;
    if (signal.aborted || (this.isFutile && tokens < Infinity)) return false;
    const contextWindow = this.service.getContextWindow(model.modelId, model.providerId);
    // The history of a small window is too short for an ordinary compaction.
    const isOrdinary =
      tokens < Infinity && this.service.shouldAutoCompact(tokens, model.modelId, model.providerId);
    const options = { afterOverflow: !isOrdinary, chatModel: model };
    const isFull = tokens >= contextWindow * CONTEXT_WINDOW_USAGE_CAP;
    if (!isOrdinary && !(isFull && this.service.canCompact(options))) return false;
    try {
      logger.info('Auto-compacting...');
      await this.service.compact(undefined, { ...options, signal, patienceMs: getPatienceMs() });
      logger.info('Auto-compact succeeded');
      this.hasJustCompacted = true;
      return true;
    } catch (error) {
      if (signal.aborted) return false;
      logger.error('Auto-compact failed:', error);
      this.isFutile = true;
      if (tokens < contextWindow) return false;
      throw error;
    }
  }

  /** Takes the tokens that the model has read for an answer. The system prompt and the tools alone may be too long. */
  noteAnswer(tokens = 0): void {
    if (this.hasJustCompacted && tokens >= compactionLimitOf(this.run.model)) this.isFutile = true;
    this.hasJustCompacted = false;
  }
}
