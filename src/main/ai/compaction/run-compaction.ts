import type { EventSink } from '../../../platform/desktop/types';
import { log } from '../../logging/logger';
import type { ModelSetting } from '../../model/model-access';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { CompactService } from './compact-service';

const logger = log.scope('ai-agent');

interface CompactingRun {
  sender: EventSink;
  /** Without one there is nothing to compact. */
  session?: MarigroveSessionManager;
  model: ModelSetting;
  signal: AbortSignal;
}

/**
 * Automatic compaction during one run, which keeps the conversation within the context window of its model. An aborted
 * run leaves a pending compaction to the next run.
 */
export class RunCompaction {
  private isDue = false;
  /** No summary can be had in this run. The conversation goes on as it is while it fits the context window. */
  private hasFailed = false;
  private tokens = 0;
  private readonly service: CompactService;

  constructor(private readonly run: CompactingRun) {
    this.service = new CompactService(
      () => run.sender,
      () => run.session,
    );
  }

  /** Checks a token count. Returns true when the agent has to pause for a compaction. */
  checkTokenCount(tokens: number): boolean {
    this.tokens = tokens;
    const isLong =
      tokens > 0 && !this.hasFailed && this.service.shouldAutoCompact(tokens, this.run.model.modelId);
    this.isDue ||= isLong;
    return isLong;
  }

  /**
   * Returns true when the history was compacted, so that the context has to be built again. Rejects when the summary
   * fails and the conversation does not fit the context window without it.
   */
  async compactIfDue(): Promise<boolean> {
    if (!this.isDue || this.run.signal.aborted) return false;
    this.isDue = false;
    try {
      logger.info('Auto-compacting...');
      await this.service.compact(undefined, { signal: this.run.signal, chatModel: this.run.model });
      logger.info('Auto-compact succeeded');
      return true;
    } catch (error) {
      if (this.run.signal.aborted) return false;
      logger.error('Auto-compact failed:', error);
      this.hasFailed = true;
      if (this.tokens < this.service.getContextWindow(this.run.model.modelId)) return false;
      throw error;
    }
  }

  /** Compacts after a context overflow error. The request has already failed, but the next one should fit. */
  async recover(): Promise<void> {
    if (!this.run.session) return;
    logger.warn('Context overflow detected, force-compacting session for recovery');
    await this.service
      .compact(undefined, { afterOverflow: true, signal: this.run.signal, chatModel: this.run.model })
      .catch((error: unknown) => logger.warn('Force-compact on overflow failed:', error));
  }
}
