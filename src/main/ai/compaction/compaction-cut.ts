import type { SessionEntry, SessionMessageEntry, StoredRole } from '../../../platform/session-files';
import { estimateMessageTokens, estimateTokens } from '../../model/token-estimation';
import { extractTextFromEntry, isMessageEntry } from './compaction-transcript';

/** The share of the context window that counts as the threshold where none is set. */
export const AUTO_COMPACT_THRESHOLD = 0.85;
const KEEP_RECENT_RATIO = 0.05;
const KEEP_RECENT_MIN_TOKENS = 1000;
/** Of the threshold: less history than this is not worth a summary, and more should not stay after one. */
const MIN_HISTORY_RATIO = 0.3;

export interface CutPoint {
  /** Every message before the cut, those of earlier compactions too. */
  toCompact: SessionMessageEntry[];
  /** Empty when nothing stays. */
  firstKeptEntryId: string;
}

export interface CutLimits {
  /** The token count at which the person wants conversations to be compacted; 0 leaves it to the window. */
  threshold: number;
  contextWindow: number;
}

/**
 * Where to cut a conversation so that its newest part stays: before a question of the person, or, within one long piece
 * of work, before an answer. Never before a tool result, which would lose its call. Undefined when too little would
 * go; `force` is for a person who asks for it anyway.
 */
export function findCutPoint(
  entries: readonly SessionEntry[],
  limits: CutLimits,
  { force = false } = {},
): CutPoint | undefined {
  const messages = entries.filter(isMessageEntry);
  const sizes = messages.map((entry) => estimateTokens(extractTextFromEntry(entry)));
  const { threshold, contextWindow } = limits;
  const minimum = Math.ceil(
    threshold > 0 ? threshold * MIN_HISTORY_RATIO : contextWindow * AUTO_COMPACT_THRESHOLD,
  );
  if (messages.length < 4 || (!force && sum(sizes) < minimum)) return undefined;

  const keep = tokensToKeep(limits);
  let recent = 0;
  const lastOutside = sizes.findLastIndex((size) => (recent += size) >= keep);
  if (lastOutside < 1) return undefined;

  // What an earlier compaction took away must not come back.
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
 * After a model refused the conversation as too long, whatever was estimated. Leaves at most half of it, so that
 * compacting again and again always comes to an end; one message that is too long by itself goes as well. Undefined
 * when the conversation cannot be what is too long.
 */
export function findCutAfterOverflow(
  entries: readonly SessionEntry[],
  limits: CutLimits,
): CutPoint | undefined {
  const messages = entries.filter(isMessageEntry);
  const sizes = messages.map(({ message }) => estimateMessageTokens(message));
  const history = sum(sizes.slice(countCompacted(entries)));
  if (history < KEEP_RECENT_MIN_TOKENS) return undefined;

  const room = Math.min(tokensToKeep(limits), history / 2);
  let recent = 0;
  const fitting = sizes.findLastIndex((size) => (recent += size) > room) + 1;
  const next = (role: StoredRole) =>
    messages.findIndex((entry, index) => index >= fitting && entry.message.role === role);
  const cut = [next('user'), next('assistant')].find((index) => index >= 0);
  return cutAt(messages, cut ?? messages.length);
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

/** How many messages the model no longer gets, because the newest compaction stands in their place. */
export function countCompacted(entries: readonly SessionEntry[]): number {
  const at = entries.findLastIndex((entry) => entry.type === 'compaction');
  const compaction = entries[at];
  if (compaction?.type !== 'compaction') return 0;
  const firstKept = entries.findIndex(({ id }) => id === compaction.firstKeptEntryId);
  return entries.slice(0, firstKept < 0 ? at : firstKept).filter(isMessageEntry).length;
}

const sum = (sizes: readonly number[]): number => sizes.reduce((total, size) => total + size, 0);
