import { join, relative } from 'node:path';

import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { VaultFileEvent } from '../../../shared/types/notes';
import { sendToMainWindow } from '../../ipc/main-window';
import { log } from '../../logging/logger';
import { getVaultPath } from '../current-vault';
import { safeJoinVault, withSlashes } from '../files/vault-path';
import { getIndexer, type VaultIndexer } from '../note-index';
import type { FileChange } from './folder-watch-worker';
import { stopInboxWatching } from './inbox-watcher';
import { createVaultEvents } from './vault-events';
import { watchFolder } from './watch-folder';

const logger = log.scope('VaultWatcher');

let stopVaultWatch = () => {};
let silentFolder: string | undefined;

/** Shows no notifications about changes in this folder, because the program itself writes there all the time. */
export function silenceFolder(folder: string): void {
  silentFolder = folder;
}

/** Reports file changes of the open vault to the note index and the main window. */
export function startVaultWatching(): void {
  stopVaultWatch();
  const vaultPath = getVaultPath();
  if (!vaultPath) return;

  const isSilent = (path: string) =>
    silentFolder !== undefined && safeJoinVault(silentFolder, join(vaultPath, path)) !== undefined;
  const events = createVaultEvents((event) =>
    broadcastVaultEvent(isSilent(event.path) ? { ...event, isSilent: true } : event),
  );
  const stopFolderWatch = watchFolder({ folder: vaultPath, isShallow: false }, (event) => {
    if ('failure' in event) return logger.warn('Watching the vault failed:', event.failure);
    const indexer = getIndexer();
    if ('isReady' in event) return syncAfterFirstScan(indexer);
    const change = { ...event.change, path: withSlashes(relative(vaultPath, event.change.path)) };
    if (indexer && change.path.endsWith('.md')) updateIndex(indexer, change);
    events.handle(change);
  });
  stopVaultWatch = () => {
    stopFolderWatch();
    events.stop();
  };
}

/** Stops both watchers at once; events that are still debounced are dropped. */
export function stopWatching(): void {
  stopInboxWatching();
  stopVaultWatch();
}

export const broadcastVaultEvent = (event: VaultFileEvent): void =>
  sendToMainWindow(IPC_CHANNELS.VAULT_FILE_EVENT, event);

/**
 * Syncs the index once the watcher is ready: its first scan of a large vault takes seconds, in which it misses changes.
 */
function syncAfterFirstScan(indexer: VaultIndexer | undefined): void {
  indexer?.fullSync().catch((error) => logger.error('fullSync failed:', error));
}

function updateIndex(indexer: VaultIndexer, { type, path }: FileChange): void {
  const report = (what: string) => (error: unknown) => {
    if (getIndexer() === indexer) logger.error(what, path, error); // errors of a closed index do not matter
  };
  if (type === 'add' || type === 'change') indexer.upsertNote(path).catch(report('upsertNote failed:'));
  else if (type === 'unlink') indexer.deleteNote(path).catch(report('deleteNote failed:'));
}
