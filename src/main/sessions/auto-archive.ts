import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { type SummarizedSession, summarizeSessions } from './conversation-list';
import { keepDate } from './keep-date';
import { openConversation } from './open-sessions';
import type { SessionMetaEntry } from './session-records';

const logger = log.scope('auto-archive');
const DAY_MS = 86_400_000;
/** No shorter pause counts as an absence: somebody may talk to the agent once a week. */
const HOLIDAYS_MS = 14 * DAY_MS;

/**
 * Archives the conversations in which nobody has written for that many days, unless they are pinned or in a folder, or
 * were until a while ago. The days are counted back from the newest conversation, without long absences: somebody who
 * returns finds the list as it was, and keeps it after the first new message.
 */
export async function runAutoArchive(days: number): Promise<{ archived: number }> {
  const vaultPath = getVaultPath();
  let archived = 0;
  if (!(days > 0) || !vaultPath) return { archived };
  const sessions = await summarizeSessions();
  const touchedBefore = findCutOff(sessions, days * DAY_MS);
  for (const { path, modifiedAt, summary } of sessions) {
    if (modifiedAt >= touchedBefore || isKept(summary.meta, touchedBefore)) continue;
    try {
      const session = await openConversation(summary.id, vaultPath, path);
      if (isKept(session.getLastSessionMeta(), touchedBefore)) continue; // the summary of a large file may have missed it
      keepDate(session, () => session.archive());
      archived++;
    } catch (error) {
      logger.debug('Skipping session file during auto-archive', path, error);
    }
  }
  return { archived };
}

/** Looks at when a person wrote: scheduled tasks go on without them. A clock may have been a year ahead. */
function findCutOff(sessions: SummarizedSession[], limitMs: number): number {
  const now = Date.now();
  const times = sessions
    .filter(({ modifiedAt, summary }) => modifiedAt <= now && !summary.meta?.scheduledJobId)
    .map(({ modifiedAt }) => modifiedAt)
    .sort((a, b) => b - a);
  let left = limitMs;
  let last = times[0] ?? now;
  for (const time of times) {
    const pause = last - time;
    const wasAway = pause > Math.max(limitMs / 2, HOLIDAYS_MS); // three weeks of holidays must not use up the thirty days
    const counted = wasAway ? Math.min(pause, DAY_MS) : pause;
    if (counted > left) break;
    left -= counted;
    last = time;
  }
  return last - left;
}

/** A conversation that has just left the archive or a folder has an old date, and a new record of that. */
const isKept = (meta: SessionMetaEntry | null, touchedBefore: number): boolean =>
  Boolean(meta?.archived || meta?.pinned || meta?.folderId) ||
  Date.parse(meta?.timestamp ?? '') >= touchedBefore;
