import { log } from '../logging/logger';
import { closeVaultIndexer, initVaultIndexer } from './note-index';
import { startVaultWatching, stopWatching } from './vault-watcher';

let started: Promise<void> = Promise.resolve();

/** Resolves when the index has had its first sync, or could not be opened. */
export const whenNotesIndexed = (): Promise<void> => started;

/** Vault service: the note index, and after its first sync the file watcher that keeps it current. */
export function followVault(): () => Promise<void> {
  const own = startFollowing().catch((error) => log.scope('VaultIndexer').error('Auto-init failed:', error));
  started = own;
  return async () => {
    stopWatching();
    await closeVaultIndexer();
    await own;
  };
}

async function startFollowing(): Promise<void> {
  if (await initVaultIndexer()) startVaultWatching();
}
