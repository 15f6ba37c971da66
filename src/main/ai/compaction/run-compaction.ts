import type { EventSink } from '../../../platform/desktop/types';
import { isUnreachable } from '../../../platform/llm';
import { FAILURES } from '../../../shared/failures';
import { messageOf } from '../../../shared/values';
import { log } from '../../logging/logger';
import { contextWindowIn } from '../../model/context-overflow';
import type { ModelSetting } from '../../model/model-access';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { CompactService } from './compact-service';

const logger = log.scope('ai-agent');

/** The estimate for tools is up to twice too high, and a compaction that would help must not be left out. */
const CERTAIN_OVERHEAD = 0.5;

interface CompactingRun {
  sender: EventSink;
  /** Without one there is nothing to compact. */
  session?: MarigroveSessionManager;
  model: ModelSetting;
  signal: AbortSignal;
  /** Earlier compactions that this model does not need. */
  opened?: ReadonlySet<string>;
  /** Estimated tokens of the question, and of the system prompt and the tools, which a new conversation needs as well. */
  questionTokens?: number;
  overheadTokens?: number;
}

/**
 * Automatic compaction during one run, which keeps the conversation within the context window of its model. An aborted
 * run leaves a pending compaction to the next run.
 */
export class RunCompaction {
  private isDue = false;
  /** No compaction helps in this run. The conversation goes on as it is while it fits the context window. */
  private hasFailed = false;
  private hasCompacted = false;
  /** No request was counted since the last compaction. */
  private isFresh = false;
  /** A compaction after which the model takes one request only has made no room. */
  private requestsSinceRecovery = Infinity;
  private tokens = 0;
  private hasAnswered = false;
  private readonly service: CompactService;

  constructor(private readonly run: CompactingRun) {
    this.service = new CompactService(
      () => run.sender,
      () => run.session,
      run.opened,
    );
  }

  /**
   * Checks the token count of the next request. `lastRequest` is that of the last one, 0 if the endpoint counts none.
   * Returns true when the agent has to pause for a compaction.
   */
  checkTokenCount(tokens: number, lastRequest?: number): boolean {
    this.tokens = tokens;
    this.hasAnswered ||= lastRequest !== undefined;
    const isTooLong = (count: number) =>
      count > 0 &&
      !this.hasFailed &&
      !this.isRequestTooLong() &&
      (this.shouldAutoCompact(count) || this.service.isNearOverflow(count, this.run.model));
    // A compaction that made no room is not repeated: the system prompt and the tools may take up all of it.
    if (this.isFresh && isTooLong(lastRequest ?? 0)) this.hasFailed = true;
    this.isFresh &&= !lastRequest;
    if (lastRequest !== undefined) this.requestsSinceRecovery += 1;
    const isLong = isTooLong(tokens);
    this.isDue ||= isLong;
    return isLong;
  }

  /**
   * Returns true when the history was compacted, so that the context has to be built again. Rejects when the summary
   * fails and the conversation does not fit the context window without it. `isWorking` is false before the question is stored,
   * and once it is answered.
   */
  async compactIfDue({ isWorking = true } = {}): Promise<boolean> {
    if (!this.isDue || this.run.signal.aborted) return false;
    this.isDue = false;
    const { signal, model: chatModel } = this.run;
    const afterOverflow = !this.shouldAutoCompact(this.tokens);
    try {
      logger.info('Auto-compacting...');
      await this.service.compact(undefined, { afterOverflow, signal, chatModel, isWorking });
      logger.info('Auto-compact succeeded');
      this.isFresh = true;
      this.hasCompacted = true;
      return true;
    } catch (error) {
      if (this.run.signal.aborted) return false;
      logger.error('Auto-compact failed:', error);
      this.hasFailed = !isUnreachable(messageOf(error)); // the network may be back for the next one
      if (this.tokens < this.contextWindow) return false;
      throw error;
    }
  }

  /**
   * Compacts after a context overflow error. The request has already failed, but the next one should fit. Returns whether
   * that succeeded; it is not tried again before the work has gone on.
   */
  async recover(cause?: unknown, { isWorking = true } = {}): Promise<boolean> {
    if (this.isRequestTooLong(cause) || this.requestsSinceRecovery < 2) return false;
    if (!this.service.canRecover(this.run.model)) return false;
    this.requestsSinceRecovery = 0;
    logger.warn('Context overflow detected, force-compacting session for recovery');
    const { signal, model: chatModel } = this.run;
    const compacting = this.service.compact(undefined, {
      afterOverflow: true,
      signal,
      chatModel,
      isWorking,
    });
    return compacting.then(
      () => (this.hasCompacted = !signal.aborted),
      (error: unknown) => {
        logger.warn('Force-compact on overflow failed:', error);
        return false;
      },
    );
  }

  /** Compacts after a context overflow error that ends the run, and returns the error with what would help. */
  async recoverFrom(cause: unknown): Promise<unknown> {
    const isRepeated = this.hasCompacted;
    const { questionTokens = 0, overheadTokens = 0 } = this.run;
    const hasRoom = await this.recover(cause, { isWorking: false });
    const { toolsTooLong, messageTooLong, tooLongForModel, wasTooLong } = FAILURES;
    const isMostlyQuestion = questionTokens > overheadTokens * CERTAIN_OVERHEAD;
    const failure =
      (this.isRequestTooLong(cause) && isMostlyQuestion && messageTooLong) ||
      ((this.isRequestTooLong(cause) || overheadTokens >= this.contextWindow) && toolsTooLong) ||
      (isRepeated && tooLongForModel) ||
      (hasRoom && wasTooLong);
    return failure ? new Error(`${failure.text} (${messageOf(cause)})`, { cause }) : cause;
  }

  /**
   * Whether no compaction helps, because the request exceeds the context window also without any history. A refusal may name
   * the real one.
   */
  private isRequestTooLong(refusal?: unknown): boolean {
    const { questionTokens = 0, overheadTokens = 0 } = this.run;
    const limit = Math.min(this.contextWindow, contextWindowIn(messageOf(refusal)) ?? Infinity);
    return !this.hasAnswered && questionTokens + overheadTokens * CERTAIN_OVERHEAD >= limit;
  }

  private get contextWindow(): number {
    return this.service.getContextWindow(this.run.model.modelId, this.run.model.providerId);
  }

  private shouldAutoCompact(tokens: number): boolean {
    return this.service.shouldAutoCompact(tokens, this.run.model.modelId, this.run.model.providerId);
  }
}
