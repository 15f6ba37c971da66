import { log } from '../logging/logger';
import { closeVaultIndexer, initVaultIndexer } from './note-index';
import { startVaultWatching, stopWatching } from './vault-watcher';

/** Vault service: the note index, and after its first sync the file watcher that keeps it current. */
export function followVault(): () => Promise<void> {
  const started = startFollowing().catch((error) =>
    log.scope('VaultIndexer').error('Auto-init failed:', error),
  );
  return async () => {
    stopWatching();
    await closeVaultIndexer();
    await started;
  };
}

async function startFollowing(): Promise<void> {
  if (await initVaultIndexer()) startVaultWatching();
}
