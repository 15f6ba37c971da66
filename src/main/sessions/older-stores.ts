import { existsSync, mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';

import { fileTime } from '../../shared/file-time';
import { log } from '../logging/logger';
import { getVaultPath } from '../vault/file-service';

const logger = log.scope('migration');

/** Where earlier versions kept conversations. Nothing reads them any more, but they may be the only copy. */
const OLDER_STORES = ['sessions.db', 'sessions.db-wal', 'sessions.db-shm', 'conversations'];

/** Moves older stores to the backups, so that the session files are the only conversations. */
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
      mkdirSync(backups, { recursive: true });
      renameSync(join(folder, name), join(backups, `${prefix}${name}`));
      logger.info(`Moved ${name} to the backups`);
    } catch (error) {
      logger.warn(`Failed to move ${name}:`, error);
    }
  }
  logger.debug('JSONL-only migration complete');
}
