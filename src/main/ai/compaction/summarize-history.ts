import type { SessionEntry, SessionMessageEntry } from '../../../platform/session-files';
import { leaveOutMiddle } from '../../../shared/cut-text';
import { QUOTE_HEADING } from '../../../shared/types/compaction';
import { log } from '../../logging/logger';
import { isDeclined } from '../../model/declined-content';
import { estimateTokens } from '../../model/token-estimation';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { findUnanswered } from '../context/unanswered-questions';
import { countCompacted, type CutPoint } from './compaction-cut';
import { maxTranscriptTokens, summarize, type SummaryRequest } from './compaction-summary';
import { extractTextFromEntry, isMessageEntry, serializeEntries } from './compaction-transcript';

/** The history that a compaction replaces. */
export interface CompactedHistory {
  session: MarigroveSessionManager;
  /** Without the earlier compactions that the model of the conversation does not need. */
  entries: readonly SessionEntry[];
  cut: CutPoint;
  /** Whether the work on the last question before the cut, or its answer, stands behind it. */
  isGoingOn: boolean;
}

/** A longer question, as a share of the request that it is in, loses its middle. A shorter one may hold a person's rules. */
const MAX_QUESTION_SHARE = 1 / 8;
/** The same for the newest question, where it is quoted: no other one needs the room. */
const MAX_NEWEST_SHARE = 1 / 2;

/** Where a provider declines what was said, the questions that have no answer are left out. */
export async function summarizeHistory(
  history: CompactedHistory,
  request: SummaryRequest,
): Promise<{ text: string; tokensBefore: number }> {
  const { toCompact } = history.cut;
  try {
    return await summarizeEntries(toCompact, history, request);
  } catch (error) {
    const messages = toCompact.map(({ message }) => message);
    const asked = history.isGoingOn ? messages : [...messages, { role: 'user' }]; // the last one is not at work any more
    const unanswered = findUnanswered(asked);
    if (request.signal?.aborted || unanswered.size === 0 || !isDeclined(error)) throw error;
    log.scope('compact').warn('Summarising without the questions that have no answer:', error);
    const rest = toCompact.filter(({ message }) => !unanswered.has(message));
    return summarizeEntries(rest, history, request);
  }
}

/** Goes on from the newest summary, if there is one. */
async function summarizeEntries(
  toCompact: readonly SessionMessageEntry[],
  { session, entries, isGoingOn }: CompactedHistory,
  request: SummaryRequest,
): Promise<{ text: string; tokensBefore: number }> {
  const known = new Set(entries.filter(isMessageEntry).slice(0, countCompacted(entries)));
  const transcript = serializeEntries(
    toCompact.filter((entry) => !known.has(entry)),
    {
      sent: session.getSentFiles(),
      maxQuestionTokens: maxTranscriptTokens(request) * MAX_QUESTION_SHARE,
      isGoingOn,
    },
  );
  const text = await summarize(transcript, request, newestSummary(entries));
  return { text, tokensBefore: estimateTokens(transcript.join('\n\n')) };
}

function newestSummary(entries: readonly SessionEntry[]): string {
  const newest = entries.findLast((entry) => entry.type === 'compaction');
  const [earlier = '', question] = newest?.summary.split(QUOTE_HEADING) ?? [];
  return question ? earlier + QUOTE_HEADING + leaveOutMiddle(question) : earlier;
}

/**
 * The last question before the cut, if the work on it or its answer stays: the summary may lose details of the task. Any other one
 * is left out, because the model would obey it again.
 */
export function quoteNewestQuestion(
  { entries, cut, isGoingOn }: CompactedHistory,
  contextWindow: number,
): string {
  const findQuestion = (messages: readonly SessionMessageEntry[]) =>
    messages.findLast(({ message }) => message.role === 'user');
  const quoted = findQuestion(cut.toCompact);
  if (!quoted || !isGoingOn) return '';
  const isNewest = quoted === findQuestion(entries.filter(isMessageEntry));
  const maxTokens = contextWindow * (isNewest ? MAX_NEWEST_SHARE : MAX_QUESTION_SHARE);
  const question = extractTextFromEntry(quoted);
  return QUOTE_HEADING + (estimateTokens(question) > maxTokens ? leaveOutMiddle(question) : question);
}
