import { messageOf } from '../../../shared/values';
import { log } from '../../logging/logger';
import { getVaultPath } from '../current-vault';
import { requireVaultFolder } from '../files/vault-folder';
import { VaultIndexer } from './vault-indexer';

export { indexPathOf, VaultIndexer } from './vault-indexer';

const logger = log.scope('VaultIndexer');

/** The index of the current vault. */
let indexer: VaultIndexer | undefined;
let lastInitError: string | null = null;

/** Available as soon as the index is opened, also during its first sync. */
export const getIndexer = (): VaultIndexer | undefined => indexer;

/** Why the last opening failed, if it did. */
export const getIndexError = (): string | null => lastInitError;

/**
 * Opens and syncs the index of the current vault. Returns false when there is none or another vault was opened
 * meanwhile, whose own call then takes care of the index.
 */
export async function initVaultIndexer(): Promise<boolean> {
  const vaultPath = getVaultPath();
  const closed = closeVaultIndexer();
  if (!vaultPath) {
    logger.warn('No vault path set, skipping init');
    lastInitError = 'Vault path not configured';
    return false;
  }

  logger.info('Initializing for vault:', vaultPath);
  try {
    requireVaultFolder(vaultPath);
  } catch (error) {
    lastInitError = messageOf(error); // set before any await: the window asks at once
    throw error;
  }
  const own = new VaultIndexer(vaultPath);
  indexer = own;
  try {
    await closed; // the old index may use the same file
    await own.initSchema();
    logger.info('Schema initialized, starting full sync...');
    const started = performance.now();
    await own.fullSync();
    const ms = Math.round(performance.now() - started);
    logger.info('Full sync complete in', ms, 'ms, status:', JSON.stringify(own.getStatus()));
  } catch (error) {
    if (indexer !== own) return false;
    await closeVaultIndexer();
    lastInitError = messageOf(error);
    throw error;
  }
  if (indexer !== own) return false;
  lastInitError = null;
  return true;
}

export async function closeVaultIndexer(): Promise<void> {
  const closing = indexer;
  indexer = undefined;
  await closing?.close();
}
