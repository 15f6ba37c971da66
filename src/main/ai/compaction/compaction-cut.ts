import type { SessionEntry, SessionMessageEntry, StoredRole } from '../../../platform/session-files';
import { estimateMessageTokens } from '../../model/token-estimation';
import { findUnanswered } from '../context/unanswered-questions';
import { AUTO_COMPACT_THRESHOLD } from './compaction-limit';
import { isMessageEntry } from './compaction-transcript';

const KEEP_RECENT_RATIO = 0.05;
const KEEP_RECENT_MIN_TOKENS = 1000;
/** As a share of the threshold: the minimum history for a compaction, and the maximum that should remain after one. */
const MIN_HISTORY_RATIO = 0.3;

export interface CutPoint {
  /** All messages before the cut, including those that earlier compactions replaced. */
  toCompact: SessionMessageEntry[];
  /** Empty when no message is kept. */
  firstKeptEntryId: string;
}

export interface CutLimits {
  /** Token threshold from the settings; 0 means that the context window decides. */
  threshold: number;
  contextWindow: number;
}

/**
 * Finds the cut point of a compaction; everything before it is summarised. It is a user message or, within one long
 * agent run, an assistant message, but never a tool result, which would be separated from its call. Questions at the end
 * are no part of the history yet: what was said right before them stays, because they may refer to it. Undefined when too
 * little would be compacted; `force` relaxes that limit for a manual compaction.
 */
export function findCutPoint(
  entries: readonly SessionEntry[],
  limits: CutLimits,
  { force = false } = {},
): CutPoint | undefined {
  const stored = entries.filter(isMessageEntry);
  const messages = stored.slice(0, stored.findLastIndex(({ message }) => message.role !== 'user') + 1);
  const sizes = messages.map(({ message }) => estimateMessageTokens(message));
  const { threshold, contextWindow } = limits;
  const minimum = Math.ceil(
    threshold > 0 ? threshold * MIN_HISTORY_RATIO : contextWindow * AUTO_COMPACT_THRESHOLD,
  );
  if (messages.length < 4 || (!force && sum(sizes) < minimum)) return undefined;

  const keep = tokensToKeep(limits);
  let recent = 0;
  const lastOutside = sizes.findLastIndex((size) => (recent += size) >= keep);
  if (lastOutside < 1) return undefined;

  // Messages that an earlier compaction removed must not return to the context.
  const compacted = countCompacted(entries);
  const takesEnough = (cut: number) =>
    cut >= Math.max(2, compacted) && (force || sum(sizes.slice(compacted, cut)) >= keep);
  const leavesLittle = (cut: number) =>
    sum(sizes.slice(cut)) <= (threshold > 0 ? threshold : contextWindow) * MIN_HISTORY_RATIO;
  const nearest = (role: StoredRole) =>
    messages.findLastIndex((entry, index) => index <= lastOutside + 1 && entry.message.role === role);

  const [question, answer] = [nearest('user'), nearest('assistant')];
  const cut = (leavesLittle(question) ? [question, answer] : [answer, question]).find(takesEnough);
  return cut === undefined ? undefined : cutAt(messages, cut);
}

/**
 * Finds the cut point where the history of a small window is full, or the model has refused a call for its length. What the model
 * has not read yet always stays, and all older messages make way for the results of its last calls. Otherwise at most half of the
 * history stays, so that repeated compactions always terminate; a single message that is too long is compacted as well. Undefined
 * when the history is too short to be the cause.
 */
export function findCutAfterOverflow(
  entries: readonly SessionEntry[],
  limits: CutLimits,
): CutPoint | undefined {
  const messages = entries.filter(isMessageEntry);
  const unread = findUnread(messages);
  const sizes = messages.slice(0, unread).map(({ message }) => estimateMessageTokens(message));
  const history = sum(sizes.slice(countCompacted(entries)));
  if (history < KEEP_RECENT_MIN_TOKENS) return undefined;
  if (messages[unread]?.message.role === 'assistant') return cutAt(messages, unread);

  const room = Math.min(tokensToKeep(limits), history / 2);
  let recent = 0;
  const fitting = sizes.findLastIndex((size) => (recent += size) > room) + 1;
  const next = (role: StoredRole) =>
    messages.findIndex((entry, index) => index >= fitting && entry.message.role === role);
  const cut = [next('user'), next('assistant')].find((index) => index >= 0);
  return cutAt(messages, cut ?? messages.length);
}

/** Where that begins which the model has not read yet: a question on which no work was done, or its last calls with their results. */
function findUnread(messages: readonly SessionMessageEntry[]): number {
  const last = messages.at(-1)?.message.role;
  if (last === 'user') return messages.length - 1;
  return last === 'toolResult'
    ? messages.findLastIndex(({ message }) => message.role === 'assistant')
    : messages.length;
}

const tokensToKeep = ({ threshold, contextWindow }: CutLimits): number =>
  Math.max(
    KEEP_RECENT_MIN_TOKENS,
    Math.ceil((threshold > 0 ? threshold : contextWindow) * KEEP_RECENT_RATIO),
  );

const cutAt = (messages: SessionMessageEntry[], cut: number): CutPoint => ({
  toCompact: messages.slice(0, cut),
  firstKeptEntryId: messages[cut]?.id ?? '',
});

/**
 * Whether the cut falls between a question and its answer, or into the work on it. Work that was stopped has ended: the model would
 * go on with it. `isAtRest` tells that nobody is at work on the last question.
 */
export function dividesWork(
  entries: readonly SessionEntry[],
  { firstKeptEntryId }: CutPoint,
  isAtRest: boolean,
): boolean {
  const stored = entries.filter(isMessageEntry);
  const kept = stored.find(({ id }) => id === firstKeptEntryId)?.message;
  if (!kept || kept.role === 'user') return false;
  const messages = stored.map(({ message }) => message);
  return !findUnanswered(isAtRest ? [...messages, { role: 'user' }] : messages).has(kept);
}

/** Number of messages that the newest compaction replaces, so that the model no longer gets them. */
export function countCompacted(entries: readonly SessionEntry[]): number {
  const at = entries.findLastIndex((entry) => entry.type === 'compaction');
  const compaction = entries[at];
  if (compaction?.type !== 'compaction') return 0;
  const firstKept = entries.findIndex(({ id }) => id === compaction.firstKeptEntryId);
  return entries.slice(0, firstKept < 0 ? at : firstKept).filter(isMessageEntry).length;
}

const sum = (sizes: readonly number[]): number => sizes.reduce((total, size) => total + size, 0);
