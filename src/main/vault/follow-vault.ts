import { log } from '../logging/logger';
import { closeVaultIndexer, getIndexer, initVaultIndexer } from './note-index';
import { startVaultWatching, stopWatching } from './vault-watcher';

const PERIODIC_SYNC_MS = 30 * 60 * 1000;

const logger = log.scope('VaultIndexer');

let started: Promise<void> = Promise.resolve();

/** Resolves when the index has had its first sync, or could not be opened. */
export const whenNotesIndexed = (): Promise<void> => started;

/** Vault service: the note index, and after its first sync the file watcher that keeps it current. */
export function followVault(): () => Promise<void> {
  const own = startFollowing().catch((error) => logger.error('Auto-init failed:', error));
  started = own;
  const timer = setInterval(() => {
    refreshIndex().catch((error) => logger.error('Periodic sync error:', error));
  }, PERIODIC_SYNC_MS).unref();
  return async () => {
    clearInterval(timer);
    stopWatching();
    await closeVaultIndexer();
    await own;
  };
}

async function startFollowing(): Promise<void> {
  if (await initVaultIndexer()) startVaultWatching();
}

/**
 * Syncs the index with all files. When the vault's disk was away meanwhile, the open index and the watcher still belong
 * to files that are gone, so both are opened again.
 */
export async function refreshIndex(): Promise<void> {
  const indexer = getIndexer();
  if (!indexer) throw new Error('Database not initialized');
  if (indexer.isReplaced()) await startFollowing();
  else await indexer.fullSync();
}
