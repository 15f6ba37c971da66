import type { EventSink } from '../../../platform/desktop/types';
import { log } from '../../logging/logger';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { CompactService } from './compact-service';

const logger = log.scope('ai-agent');

interface CompactingRun {
  sender: EventSink;
  /** Without one there is nothing to compact. */
  session?: MarigroveSessionManager;
  modelName: string;
  signal: AbortSignal;
}

/** Keeps the conversation of one run within the window of its model. A stopped run leaves that to the next one. */
export class RunCompaction {
  private isDue = false;
  private readonly service: CompactService;

  constructor(private readonly run: CompactingRun) {
    this.service = new CompactService(
      () => run.sender,
      () => run.session,
    );
  }

  /** Answers whether the agent has to pause for a compaction. */
  noteSize(tokens: number): boolean {
    const isLong = tokens > 0 && this.service.shouldAutoCompact(tokens, this.run.modelName);
    this.isDue ||= isLong;
    return isLong;
  }

  /** Answers whether the conversation is another one now. Fails when no summary could be had. */
  async compactIfDue(): Promise<boolean> {
    if (!this.isDue || this.run.signal.aborted) return false;
    this.isDue = false;
    try {
      logger.info('Auto-compacting...');
      await this.service.compact(undefined, { signal: this.run.signal });
      logger.info('Auto-compact succeeded');
      return true;
    } catch (error) {
      if (this.run.signal.aborted) return false;
      logger.error('Auto-compact failed:', error);
      throw error;
    }
  }

  /** The model has refused the conversation as too long. The request has failed, but the next one is to succeed. */
  async recover(): Promise<void> {
    if (!this.run.session) return;
    logger.warn('Context overflow detected, force-compacting session for recovery');
    await this.service
      .compact(undefined, { afterOverflow: true, signal: this.run.signal })
      .catch((error: unknown) => logger.warn('Force-compact on overflow failed:', error));
  }
}
