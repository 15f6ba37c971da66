import { log } from '../logging/logger';
import { closeVaultIndexer, getIndexer, initVaultIndexer } from './note-index';
import { startVaultWatching, stopWatching } from './watching/vault-watcher';

const PERIODIC_SYNC_MS = 30 * 60 * 1000;

const logger = log.scope('VaultIndexer');

let started: Promise<void> = Promise.resolve();

/** Resolves when the index has had its first sync, or could not be opened. */
export const whenNotesIndexed = (): Promise<void> => started;

/** Vault service: the note index, and after its first sync the file watcher that keeps it current. */
export function followVault(): () => Promise<void> {
  const own = openIndex().catch((error) => logger.error('Auto-init failed:', error));
  started = own;
  const timer = setInterval(() => {
    (getIndexer() ? refreshIndex() : openIndex()).catch((error) =>
      logger.error('Periodic sync error:', error),
    );
  }, PERIODIC_SYNC_MS).unref();
  return async () => {
    clearInterval(timer);
    stopWatching();
    await closeVaultIndexer();
    await own;
  };
}

/** Opens the index, and the watcher once it is synced. */
async function openIndex(): Promise<void> {
  if (await initVaultIndexer()) startVaultWatching();
}

/**
 * Opens the index if it is closed, because the vault's disk came later than the program, or if it belongs to files that
 * are gone, because the disk was away meanwhile.
 */
export async function openIndexIfNeeded(): Promise<void> {
  if (getIndexer()?.isReplaced() !== false) await openIndex();
}

/** Syncs the index with all files. */
export async function refreshIndex(): Promise<void> {
  const indexer = getIndexer();
  if (!indexer) throw new Error('Database not initialized');
  if (indexer.isReplaced()) await openIndex();
  else await indexer.fullSync();
}
