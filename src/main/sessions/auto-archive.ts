import { utimesSync } from 'node:fs';

import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { type SummarizedSession, summarizeSessions } from './conversation-list';
import { openConversation } from './open-sessions';
import type { SessionMetaEntry } from './session-records';

const logger = log.scope('auto-archive');
const DAY_MS = 86_400_000;

/**
 * Archives the conversations that have not changed for that many days, unless they are pinned or in a folder. The days
 * are counted back from the newest conversation: somebody who returns after a long time finds the list as it was.
 */
export async function runAutoArchive(days: number): Promise<{ archived: number }> {
  const vaultPath = getVaultPath();
  let archived = 0;
  if (!(days > 0) || !vaultPath) return { archived };
  const sessions = await summarizeSessions();
  const touchedBefore = findNewest(sessions) - days * DAY_MS;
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

/** When a person last wrote: scheduled tasks go on without them, and a clock may have been ahead. */
function findNewest(sessions: SummarizedSession[]): number {
  const now = Date.now();
  let newest = 0;
  for (const { modifiedAt, summary } of sessions) {
    if (modifiedAt <= now && !summary.meta?.scheduledJobId) newest = Math.max(newest, modifiedAt);
  }
  return newest || now;
}

const isKept = (meta: SessionMetaEntry | null): boolean =>
  Boolean(meta?.archived || meta?.pinned || meta?.folderId);
