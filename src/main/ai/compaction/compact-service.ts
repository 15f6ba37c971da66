import type { EventSink } from '../../../platform/desktop/types';
import { FAILURES, errorOf } from '../../../shared/failures';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import {
  type CompactResult,
  type CompactStatePayload,
  QUOTE_HEADING,
} from '../../../shared/types/compaction';
import type { ModelConfig } from '../../../shared/types/settings';
import { messageOf } from '../../../shared/values';
import { log } from '../../logging/logger';
import { chooseSummaryModel } from '../../model/choose-model';
import type { ModelSetting } from '../../model/model-access';
import {
  CONTEXT_WINDOW_USAGE_CAP,
  DEFAULT_CONTEXT_WINDOW,
  estimateContextMessagesTokens,
  estimateTokens,
  resolveTriggerLine,
} from '../../model/token-estimation';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import * as settings from '../../settings/config-store';
import {
  AUTO_COMPACT_THRESHOLD,
  countCompacted,
  findCutAfterOverflow,
  findCutPoint,
  type CutPoint,
} from './compaction-cut';
import { maxTranscriptTokens, summarize, type SummaryRequest } from './compaction-summary';
import {
  extractTextFromEntry,
  isMessageEntry,
  leaveOutMiddle,
  serializeEntries,
} from './compaction-transcript';

const logger = log.scope('compact');

/**
 * A longer question is passed on without its middle, or the context could be full again at once. After an overflow, the
 * real context window is smaller than in the settings.
 */
const MAX_QUOTE_RATIO = 0.5;
const MAX_QUOTE_RATIO_AFTER_OVERFLOW = 0.25;

export interface CompactOptions {
  /** For a manual compaction: compacts even where that saves little. */
  force?: boolean;
  /** For a context overflow error: compacts as much as necessary, regardless of the estimated size. */
  afterOverflow?: boolean;
  /** The model of the conversation, which writes the summary when the secondary model fails. */
  chatModel?: ModelSetting;
  signal?: AbortSignal;
}

/**
 * Compaction: replaces the older part of a conversation by a summary, so that it fits the context window again. The
 * session file keeps every message. Each call works on the session that `getSession` returns at that moment.
 */
export class CompactService {
  constructor(
    private readonly getWindow: () => EventSink | undefined,
    private readonly getSession: () => MarigroveSessionManager | undefined,
  ) {}

  /** Context window of a model in tokens. `modelName` is the name that the endpoint uses. */
  getContextWindow(modelName: string): number {
    const model = settings.getModels().find(({ modelId }) => modelId === modelName);
    return model?.contextWindow || DEFAULT_CONTEXT_WINDOW;
  }

  /** The model that writes the summaries. */
  getSecondaryModel(): ModelConfig | undefined {
    return chooseSummaryModel();
  }

  /**
   * Whether a conversation of that many tokens should be compacted now. False where compaction would save too little,
   * because a long system prompt or many tools can fill the context window without any history.
   */
  shouldAutoCompact(tokensUsed: number, modelName: string): boolean {
    const contextWindow = this.getContextWindow(modelName);
    const threshold = settings.getAutoCompactTokenThreshold();
    const userThreshold = threshold > 0 ? threshold : Math.floor(contextWindow * AUTO_COMPACT_THRESHOLD);
    if (tokensUsed < resolveTriggerLine({ userThreshold, contextWindow })) return false;
    const [session, model] = [this.getSession(), this.getSecondaryModel()];
    return session !== undefined && model !== undefined && this.findCut(session, model, {}) !== undefined;
  }

  /**
   * Whether a request of that many tokens would hardly fit the context window, and a compaction makes room. The history of
   * a small window is too short for an ordinary one.
   */
  isNearOverflow(tokensUsed: number, modelName: string): boolean {
    return tokensUsed >= this.getContextWindow(modelName) * CONTEXT_WINDOW_USAGE_CAP && this.canRecover();
  }

  /** Whether the history is long enough to be the cause of a context overflow. */
  canRecover(): boolean {
    const [session, model] = [this.getSession(), this.getSecondaryModel()];
    const options = { afterOverflow: true };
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
      const result = await this.replaceHistory(session, instructions, options);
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
    instructions: string | undefined,
    options: CompactOptions,
  ): Promise<CompactResult> {
    const totalEntries = session.getEntries().length;
    const model = this.getSecondaryModel();
    if (!model) throw errorOf(FAILURES.noModelToCompact);
    const cut = this.findCut(session, model, options);
    if (!cut) throw errorOf(FAILURES.tooShortToCompact);

    const { toCompact, firstKeptEntryId } = cut;
    const transcript = serializeEntries(toCompact, session.getSentFiles());
    const tokensBefore = estimateTokens(transcript.join('\n\n'));
    const { signal, chatModel } = options;
    const summarizeWith = (writer: ModelSetting): Promise<string> => {
      const contextWindow = this.getContextWindow(writer.modelId);
      const request = { model: writer, contextWindow, instructions, signal };
      return tokensBefore <= maxTranscriptTokens(request)
        ? summarize(transcript, request)
        : summarizeIncrementally(session, transcript, request);
    };
    const text = await summarizeWith(model).catch((error: unknown) => {
      const hasOther =
        chatModel && (chatModel.modelId !== model.modelId || chatModel.providerId !== model.providerId);
      if (signal?.aborted || !hasOther) throw error;
      logger.warn('The summary model failed, trying the model of the conversation:', error);
      return summarizeWith(chatModel);
    });
    const contextWindow = this.getContextWindow((chatModel ?? model).modelId);
    const ratio = options.afterOverflow ? MAX_QUOTE_RATIO_AFTER_OVERFLOW : MAX_QUOTE_RATIO;
    const summary = text + quoteNewestQuestion(session, cut, contextWindow * ratio);

    session.appendCompaction(summary, firstKeptEntryId, tokensBefore);
    session.persist();
    return { summary, entriesCompacted: toCompact.length, totalEntries };
  }

  private findCut(
    session: MarigroveSessionManager,
    { modelId }: ModelConfig,
    { force, afterOverflow }: CompactOptions,
  ): CutPoint | undefined {
    const entries = session.getEntries();
    const threshold = settings.getAutoCompactTokenThreshold();
    const limits = { threshold, contextWindow: this.getContextWindow(modelId) };
    const cut = afterOverflow
      ? findCutAfterOverflow(entries, limits)
      : findCutPoint(entries, limits, { force });
    logger.debug(cut ? `Cut after ${cut.toCompact.length} messages` : 'Nothing to compact');
    return cut;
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

/** A summary may lose details of the task that the agent is working on, so the question is passed on unchanged. */
function quoteNewestQuestion(
  session: MarigroveSessionManager,
  { toCompact }: CutPoint,
  maxTokens: number,
): string {
  const newest = session
    .getEntries()
    .findLast((entry) => isMessageEntry(entry) && entry.message.role === 'user');
  if (!newest || !toCompact.some(({ id }) => id === newest.id)) return '';
  const question = extractTextFromEntry(newest);
  return QUOTE_HEADING + (estimateTokens(question) > maxTokens ? leaveOutMiddle(question) : question);
}

/**
 * For a conversation that exceeds the context window of the summary model: extends the newest summary, if there is one,
 * by the messages that came after it.
 */
function summarizeIncrementally(
  session: MarigroveSessionManager,
  transcript: readonly string[],
  request: SummaryRequest,
): Promise<string> {
  const rest = transcript.slice(countCompacted(session.getEntries()));
  const [earlier = '', question] = session.getLatestCompaction()?.summary.split(QUOTE_HEADING) ?? [];
  return summarize(rest, request, question ? earlier + QUOTE_HEADING + leaveOutMiddle(question) : earlier);
}
