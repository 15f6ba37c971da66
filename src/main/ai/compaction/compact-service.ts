import type { EventSink } from '../../../platform/desktop/types';
import type { SessionEntry } from '../../../platform/session-files';
import { FAILURES, errorOf } from '../../../shared/failures';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { CompactResult, CompactStatePayload } from '../../../shared/types/compaction';
import { messageOf } from '../../../shared/values';
import { log } from '../../logging/logger';
import { chooseSummaryModel, contextWindowOf } from '../../model/choose-model';
import { isSameModel, type ModelSetting } from '../../model/model-access';
import { estimateContextMessagesTokens } from '../../model/token-estimation';
import { activeChatRuns } from '../../sessions/active-chat-runs';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import * as settings from '../../settings/config-store';
import { dividesWork, findCutAfterOverflow, findCutPoint, type CutPoint } from './compaction-cut';
import { compactionLimitOf } from './compaction-limit';
import { describeCompactedFor } from './opened-history';
import { quoteNewestQuestion, summarizeHistory } from './summarize-history';

const logger = log.scope('compact');

export interface CompactOptions {
  /** For a manual compaction: compacts even where that saves little. */
  force?: boolean;
  /** For a full context window: compacts as much as necessary, regardless of the estimated size. */
  afterOverflow?: boolean;
  /** The model of the conversation, which writes the summary where no secondary model is set, or where that fails. */
  chatModel?: ModelSetting;
  /** Additional instructions for the summary. */
  instructions?: string;
  signal?: AbortSignal;
  /** How long the summary waits for its model. */
  patienceMs?: number;
}

/**
 * Compaction: replaces the older part of a conversation by a summary, so that it fits the context window again. The
 * session file keeps every message. Each call works on the session that `getSession` returns at that moment.
 */
export class CompactService {
  constructor(
    private readonly getWindow: () => EventSink | undefined,
    private readonly getSession: () => MarigroveSessionManager | undefined,
    /** Earlier compactions that the model of the conversation does not need. */
    private readonly opened: ReadonlySet<string> = new Set(),
  ) {}

  /** Context window of a model in tokens. `modelName` is the name that the endpoint uses. */
  getContextWindow(modelName: string, providerId?: string): number {
    return contextWindowOf(modelName, providerId);
  }

  /** The model that writes the summaries of a conversation with `chatModel`. */
  getSecondaryModel(chatModel?: ModelSetting): ModelSetting | undefined {
    return chooseSummaryModel(chatModel);
  }

  /**
   * Whether a conversation of that many tokens should be compacted now. False where compaction would save too little,
   * because a long system prompt or many tools can fill the context window without any history.
   */
  shouldAutoCompact(tokensUsed: number, modelName: string, providerId = ''): boolean {
    const model = { providerId, modelId: modelName };
    return (
      tokensUsed >= compactionLimitOf(model) && this.canCompact({ chatModel: providerId ? model : undefined })
    );
  }

  /** Whether there is enough to summarise. */
  canCompact(options: CompactOptions): boolean {
    const [session, model] = [this.getSession(), this.getSecondaryModel(options.chatModel)];
    return (
      session !== undefined && model !== undefined && this.findCut(session, model, options) !== undefined
    );
  }

  /** Rejects when there is too little to summarise or the summary fails; the session then stays unchanged. */
  async compact(instructions?: string, options: CompactOptions = {}): Promise<CompactResult> {
    const session = this.getSession();
    const sessionId = session?.getSessionId();
    this.emitCompactState({ sessionId, status: 'started' });
    try {
      if (!session) throw new Error('Session manager not initialized');
      const result = await this.replaceHistory(session, { ...options, instructions });
      this.emitResult(session, result);
      return result;
    } catch (error) {
      const message = messageOf(error);
      const isStopped = options.signal?.aborted;
      this.emitCompactState({
        sessionId,
        ...(isStopped ? { status: 'stopped' } : { status: 'error', error: message }),
      });
      throw error;
    }
  }

  private async replaceHistory(
    session: MarigroveSessionManager,
    options: CompactOptions,
  ): Promise<CompactResult> {
    const totalEntries = session.getEntries().length;
    const { instructions, signal, patienceMs, chatModel, afterOverflow, force } = options;
    const model = this.getSecondaryModel(chatModel);
    if (!model) throw errorOf(FAILURES.noModelToCompact);
    const cut = this.findCut(session, model, options);
    if (!cut) throw errorOf(FAILURES.tooShortToCompact);

    const { toCompact, firstKeptEntryId } = cut;
    const all = this.entriesOf(session);
    // By hand it begins with the first message: a person may want what the last summary has dropped.
    const entries = force ? all.filter(({ type }) => type !== 'compaction') : all;
    const isAtRest = !activeChatRuns.isBeingAnswered(session.getSessionId());
    const history = { session, entries, cut, isGoingOn: dividesWork(all, cut, isAtRest) };
    const summarizeWith = (writer: ModelSetting) => {
      const contextWindow = this.getContextWindow(writer.modelId, writer.providerId);
      return summarizeHistory(history, { model: writer, contextWindow, instructions, signal, patienceMs });
    };
    const { text, tokensBefore } = await summarizeWith(model).catch((error: unknown) => {
      if (signal?.aborted || !chatModel || isSameModel(chatModel, model)) throw error;
      logger.warn('The summary model failed, trying the model of the conversation:', error);
      return summarizeWith(chatModel);
    });
    const { modelId, providerId } = chatModel ?? model;
    const summary = text + quoteNewestQuestion(history, this.getContextWindow(modelId, providerId));

    // What a person compacts stays compacted for every model.
    const madeFor = chatModel && !force ? describeCompactedFor(chatModel, afterOverflow) : undefined;
    session.appendCompaction(summary, firstKeptEntryId, tokensBefore, madeFor);
    session.persist();
    return { summary, entriesCompacted: toCompact.length, totalEntries };
  }

  private findCut(
    session: MarigroveSessionManager,
    { modelId, providerId }: ModelSetting,
    { force, afterOverflow }: CompactOptions,
  ): CutPoint | undefined {
    const entries = this.entriesOf(session);
    const threshold = settings.getAutoCompactTokenThreshold();
    const limits = { threshold, contextWindow: this.getContextWindow(modelId, providerId) };
    const cut = afterOverflow
      ? findCutAfterOverflow(entries, limits)
      : findCutPoint(entries, limits, { force });
    logger.debug(cut ? `Cut after ${cut.toCompact.length} messages` : 'Nothing to compact');
    return cut;
  }

  private entriesOf(session: MarigroveSessionManager): readonly SessionEntry[] {
    const entries = session.getEntries();
    return this.opened.size > 0 ? entries.filter(({ id }) => !this.opened.has(id)) : entries;
  }

  private emitResult(session: MarigroveSessionManager, result: CompactResult): void {
    const window = this.openWindow();
    if (!window) return;
    const sessionId = session.getSessionId();
    window.send(IPC_CHANNELS.AI_COMPACT_DONE, { sessionId, ...result });
    this.emitCompactState({ sessionId, status: 'done', ...result });
    try {
      const used = estimateContextMessagesTokens(session.buildSessionContext().messages);
      const total = settings.getAutoCompactTokenThreshold();
      window.send(IPC_CHANNELS.AI_TOKEN_USAGE, { sessionId, used, total });
    } catch (error) {
      logger.warn('Failed to emit token usage after compaction:', error);
    }
  }

  private emitCompactState(state: CompactStatePayload): void {
    this.openWindow()?.send(IPC_CHANNELS.AI_COMPACT_STATE, state);
  }

  private openWindow(): EventSink | undefined {
    const window = this.getWindow();
    return window?.isDestroyed() ? undefined : window;
  }
}
