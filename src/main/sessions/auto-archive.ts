import { utimesSync } from 'node:fs';

import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { type SummarizedSession, summarizeSessions } from './conversation-list';
import { openConversation } from './open-sessions';
import type { SessionMetaEntry } from './session-records';

const logger = log.scope('auto-archive');
const DAY_MS = 86_400_000;

/** A pause that is longer than the limit by this much is an absence, and counts as one day. */
const ABSENCE_MS = 5 * DAY_MS;

/**
 * Archives the conversations that have not changed for that many days, unless they are pinned or in a folder. The days
 * are counted back from the newest conversation, without long absences: somebody who returns finds the list as it was,
 * and keeps it after the first new message.
 */
export async function runAutoArchive(days: number): Promise<{ archived: number }> {
  const vaultPath = getVaultPath();
  let archived = 0;
  if (!(days > 0) || !vaultPath) return { archived };
  const sessions = await summarizeSessions();
  const touchedBefore = findCutOff(sessions, days * DAY_MS);
  for (const { path, modifiedAt, summary } of sessions) {
    if (modifiedAt >= touchedBefore || isKept(summary.meta)) continue;
    try {
      const session = await openConversation(summary.id, vaultPath, path);
      if (isKept(session.getLastSessionMeta())) continue; // the summary of a large file may have missed it
      session.appendSessionMeta({ archived: true });
      utimesSync(path, new Date(), new Date(modifiedAt)); // else it would be listed as the newest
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
    const counted = pause > limitMs + ABSENCE_MS ? DAY_MS : pause;
    if (counted > left) break;
    left -= counted;
    last = time;
  }
  return last - left;
}

const isKept = (meta: SessionMetaEntry | null): boolean =>
  Boolean(meta?.archived || meta?.pinned || meta?.folderId);
