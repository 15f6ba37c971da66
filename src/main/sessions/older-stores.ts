import { existsSync, renameSync } from 'node:fs';
import { join } from 'node:path';

import { fileTime } from '../../shared/file-time';
import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { makeBackupFolder } from '../vault/files/back-up';

const logger = log.scope('migration');

/** Storage that other programs have used in the same vault. Nothing reads it here, but it may contain the only copy of a conversation. */
const OLDER_STORES = ['sessions.db', 'sessions.db-wal', 'sessions.db-shm', 'conversations'];

/** Migration: moves that storage to the backups, so that only the session files remain. */
export function migrateToJSonlOnly(): void {
  const vaultPath = getVaultPath();
  if (!vaultPath) return;
  const folder = join(vaultPath, '.marigrove');
  const backups = join(folder, 'backups');
  const isFirst = OLDER_STORES.every((name) => !existsSync(join(backups, name)));
  const prefix = isFirst ? '' : `${fileTime()}-`; // the same for all: they belong together
  for (const name of OLDER_STORES) {
    if (!existsSync(join(folder, name))) continue;
    try {
      makeBackupFolder(vaultPath);
      renameSync(join(folder, name), join(backups, `${prefix}${name}`));
      logger.info(`Moved ${name} to the backups`);
    } catch (error) {
      logger.warn(`Failed to move ${name}:`, error);
    }
  }
  logger.debug('JSONL-only migration complete');
}
