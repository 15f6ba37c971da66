import type { CompactionEntry, SessionEntry } from '../../../platform/session-files';
import { isRecord, optionalText } from '../../../shared/values';
import { isSameModel, type ModelSetting } from '../../model/model-access';
import { estimateMessageTokens } from '../../model/token-estimation';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { compactionLimitOf } from './compaction-limit';

/** For which model an automatic compaction was made. One that a person has asked for names none. */
interface CompactedFor {
  providerId: string;
  modelId: string;
  /** The token count at which its conversations are compacted. */
  limit: number;
  /** Its context window was smaller than in the settings. */
  afterOverflow?: true;
}

export function describeCompactedFor(model: ModelSetting, afterOverflow = false): CompactedFor {
  const { providerId, modelId } = model;
  const limit = compactionLimitOf(model);
  return { providerId, modelId, limit, ...(afterOverflow && { afterOverflow }) };
}

/**
 * Finds the compactions that were made for a smaller model and that this one does not need, because it can read what they have
 * replaced: one question to a small model must not take the conversation from a large one. Returns the ids of their entries.
 * `overhead` is the number of tokens that the request needs besides the history, the new question among them.
 */
export function findNeedlessCompactions(
  session: MarigroveSessionManager,
  model: ModelSetting,
  overhead: number,
): ReadonlySet<string> {
  const limit = compactionLimitOf(model);
  const compactions = session.getEntries().filter((entry) => entry.type === 'compaction');
  const needed = compactions.findLastIndex((entry) => !isForSmaller(entry, model, limit));
  if (needed === compactions.length - 1) return new Set();
  const question = session.findNewQuestion();
  const sizes = new Map(
    session
      .getEntries()
      .flatMap((entry) =>
        entry.type === 'message' ? [[entry.message, estimateMessageTokens(entry.message)]] : [],
      ),
  );
  for (let first = needed + 1; first < compactions.length; first++) {
    const opened = new Set(compactions.slice(first).map(({ id }) => id));
    const tokens = session
      .buildSessionContext(opened)
      .messages.filter((message) => message !== question)
      .map((message) => sizes.get(message) ?? estimateMessageTokens({ content: message.summary }));
    if (tokens.reduce((total, size) => total + size, overhead) < limit) return opened;
  }
  return new Set();
}

function isForSmaller({ details }: CompactionEntry, model: ModelSetting, limit: number): boolean {
  const made = compactedFor(details);
  if (!made) return false;
  return limit > made.limit || (made.afterOverflow === true && !isSameModel(made, model));
}

function compactedFor(details: unknown): CompactedFor | undefined {
  if (!isRecord(details) || typeof details.limit !== 'number') return undefined;
  const [providerId, modelId] = [optionalText(details.providerId), optionalText(details.modelId)];
  if (providerId === undefined || modelId === undefined) return undefined;
  return {
    providerId,
    modelId,
    limit: details.limit,
    ...(details.afterOverflow === true && { afterOverflow: true }),
  };
}

/** Whether models read different parts of this conversation, so that the token count of one says nothing for another. */
export const dependsOnModel = (entries: readonly SessionEntry[]): boolean =>
  entries.some((entry) => entry.type === 'compaction' && compactedFor(entry.details) !== undefined);
