import { relative } from 'node:path';

import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { VaultFileEvent } from '../../shared/types/notes';
import { sendToMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { getVaultPath } from './file-service';
import type { FileChange } from './folder-watch-worker';
import { stopInboxWatching } from './inbox-watcher';
import { getIndexer, type VaultIndexer } from './note-index';
import { createVaultEvents } from './vault-events';
import { watchFolder } from './watch-folder';

const logger = log.scope('VaultWatcher');

let stopVaultWatch = () => {};

/** Ends at once, also for what is still held back: it would be told of the vault that is chosen next. */
export const stopVaultWatching = (): void => stopVaultWatch();

/** Keeps the note index and the main window up to date with the current vault, until another one is chosen. */
export function startVaultWatching(): void {
  stopVaultWatch();
  const vaultPath = getVaultPath();
  if (!vaultPath) return;

  const events = createVaultEvents(broadcastVaultEvent);
  const stopFolderWatch = watchFolder({ folder: vaultPath, isShallow: false }, (event) => {
    if (getVaultPath() !== vaultPath) return stopVaultWatch();
    if ('failure' in event) return logger.warn('Watching the vault failed:', event.failure);
    const indexer = getIndexer();
    const ownIndexer = indexer?.vaultPath === vaultPath ? indexer : undefined;
    if ('isReady' in event) return catchUp(ownIndexer);
    const change = { ...event.change, path: relative(vaultPath, event.change.path).replaceAll('\\', '/') };
    if (ownIndexer && change.path.endsWith('.md')) updateIndex(ownIndexer, change);
    events.take(change);
  });
  stopVaultWatch = () => {
    stopFolderWatch();
    events.stop();
  };
}

/** Ends both watchers. */
export function stopWatching(): void {
  stopInboxWatching();
  stopVaultWatch();
}

export const broadcastVaultEvent = (event: VaultFileEvent): void =>
  sendToMainWindow(IPC_CHANNELS.VAULT_FILE_EVENT, event);

/** Looking through a large vault takes the watcher seconds, in which notes may have changed unseen. */
function catchUp(indexer: VaultIndexer | undefined): void {
  indexer?.fullSync().catch((error) => logger.error('fullSync failed:', error));
}

function updateIndex(indexer: VaultIndexer, { type, path }: FileChange): void {
  const report = (what: string) => (error: unknown) => {
    if (getIndexer() === indexer) logger.error(what, path, error); // one that was closed has missed nothing
  };
  if (type === 'add' || type === 'change') indexer.upsertNote(path).catch(report('upsertNote failed:'));
  else if (type === 'unlink') indexer.deleteNote(path).catch(report('deleteNote failed:'));
}
