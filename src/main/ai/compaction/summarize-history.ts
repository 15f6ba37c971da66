import { STOPPED } from '../../../platform/llm';
import type { SessionEntry, SessionMessageEntry } from '../../../platform/session-files';
import { leaveOutMiddle } from '../../../shared/cut-text';
import { QUOTE_HEADING } from '../../../shared/types/compaction';
import { log } from '../../logging/logger';
import { isDeclined } from '../../model/declined-content';
import { estimateTokens } from '../../model/token-estimation';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { findUnanswered, isFinalAnswer } from '../context/unanswered-questions';
import { countCompacted, type CutPoint } from './compaction-cut';
import { maxTranscriptTokens, summarize, type SummaryRequest } from './compaction-summary';
import { extractTextFromEntry, isMessageEntry, serializeEntries } from './compaction-transcript';

/** The history that a compaction replaces. */
export interface CompactedHistory {
  session: MarigroveSessionManager;
  /** Without the earlier compactions that the model of the conversation does not need. */
  entries: readonly SessionEntry[];
  cut: CutPoint;
  /** Whether the agent is still at work on the last question before the cut. */
  isGoingOn: boolean;
}

/** A longer question, as a share of the request for the summary, loses its middle. A shorter one may hold a person's rules. */
const MAX_QUESTION_SHARE = 1 / 8;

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

async function summarizeEntries(
  toCompact: readonly SessionMessageEntry[],
  { session, entries, isGoingOn }: CompactedHistory,
  request: SummaryRequest,
): Promise<{ text: string; tokensBefore: number }> {
  const room = maxTranscriptTokens(request);
  const sent = session.getSentFiles();
  const transcriptOf = (some: readonly SessionMessageEntry[]) =>
    serializeEntries(some, { sent, maxQuestionTokens: room * MAX_QUESTION_SHARE, isGoingOn });
  const transcript = transcriptOf(toCompact);
  const tokensBefore = estimateTokens(transcript.join('\n\n'));
  if (tokensBefore <= room) return { text: await summarize(transcript, request), tokensBefore };

  // Too long for the summary model: extends the newest summary, if there is one, by what came after it.
  const known = new Set(entries.filter(isMessageEntry).slice(0, countCompacted(entries)));
  const rest = transcriptOf(toCompact.filter((entry) => !known.has(entry)));
  return { text: await summarize(rest, request, newestSummary(entries)), tokensBefore };
}

function newestSummary(entries: readonly SessionEntry[]): string {
  const newest = entries.findLast((entry) => entry.type === 'compaction');
  const [earlier = '', question] = newest?.summary.split(QUOTE_HEADING) ?? [];
  return question ? earlier + QUOTE_HEADING + leaveOutMiddle(question) : earlier;
}

/**
 * The newest question, if it is replaced, for the end of the summary, which may lose details of the task that the agent is
 * working on. One that has an answer is left out, and one that was stopped is marked: the model would obey it again.
 */
export function quoteNewestQuestion(
  { session, cut, isGoingOn }: CompactedHistory,
  maxTokens: number,
): string {
  const messages = session.getEntries().filter(isMessageEntry);
  const asked = messages.findLastIndex(({ message }) => message.role === 'user');
  const newest = messages[asked];
  if (!newest || !cut.toCompact.some(({ id }) => id === newest.id)) return '';
  const isAnswered = messages.slice(asked).some(({ message }) => isFinalAnswer(message));
  if (isAnswered && !isGoingOn) return '';
  const question = extractTextFromEntry(newest);
  const quote = estimateTokens(question) > maxTokens ? leaveOutMiddle(question) : question;
  return QUOTE_HEADING + quote + (isGoingOn ? '' : `\n\n${STOPPED}`);
}
