import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { readPlainText, writeFileAtomic } from '../../platform/files';
import { ageOf } from '../../shared/stopwatch';
import { createKeyedQueue } from '../../shared/task-queue';
import { numberOr, parseRecord } from '../../shared/values';
import { log } from '../logging/logger';
import { makeFolder } from '../vault/files/vault-folder';

const logger = log.scope('channels');

/** The update offset of the bot that this vault was last used with. */
const OFFSET_REL = join('.marigrove', 'channels', 'telegram-offset.json');

/** After a week without updates Telegram may number them anew, and an old offset would hide all of them. */
export const OFFSET_LIFETIME_MS = 7 * 24 * 60 * 60 * 1000;

export const offsetFilePath = (vaultPath: string): string => join(vaultPath, OFFSET_REL);

/** The id of the next update to request. 0 when none is stored, or when it is outdated or belongs to another bot. */
export async function loadTelegramOffset(vaultPath: string, botId?: string): Promise<number> {
  const path = offsetFilePath(vaultPath);
  try {
    const stored = parseRecord(await readPlainText(path));
    const isOfOtherBot = botId !== undefined && stored?.botId !== undefined && stored.botId !== botId;
    const isOld = ageOf((await stat(path)).mtimeMs) > OFFSET_LIFETIME_MS;
    return isOfOtherBot || isOld ? 0 : Math.max(0, numberOr(stored?.offset, 0));
  } catch {
    return 0;
  }
}

const saves = createKeyedQueue();

/** Never fails: without the stored offset, Telegram repeats at most the updates that were not confirmed yet. */
export async function saveTelegramOffset(vaultPath: string, offset: number, botId?: string): Promise<void> {
  if (!Number.isFinite(offset) || offset <= 0) return;
  const path = offsetFilePath(vaultPath);
  try {
    await saves(path, async () => {
      makeFolder(dirname(path), vaultPath);
      await writeFileAtomic(path, JSON.stringify({ offset, botId }));
    });
  } catch (error) {
    logger.error('[telegram] saveOffset failed:', error);
  }
}
