import { join, relative } from 'node:path';

import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { VaultFileEvent } from '../../../shared/types/notes';
import { sendToMainWindow } from '../../ipc/main-window';
import { log } from '../../logging/logger';
import { safeJoinVault, withSlashes } from '../files/vault-path';
import type { VaultIndexer } from '../note-index/vault-indexer';
import type { FileChange } from './folder-watch-worker';
import { pauseInboxWatching, watchInboxAgain } from './inbox-watcher';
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
export function startVaultWatching(indexer: VaultIndexer): void {
  stopVaultWatch();
  watchInboxAgain();
  const { vaultPath } = indexer;
  const isSilent = (path: string) =>
    silentFolder !== undefined && safeJoinVault(silentFolder, join(vaultPath, path)) !== undefined;
  const events = createVaultEvents((event) => {
    const { type, path, oldPath, itemType } = event;
    if (type === 'move' && oldPath && itemType === 'file' && !path.endsWith('.md'))
      indexer.addMove(oldPath, path).catch(reportIfOpen(indexer, 'addMove failed:', path));
    broadcastVaultEvent(isSilent(path) ? { ...event, isSilent: true } : event);
  });
  const stopFolderWatch = watchFolder({ folder: vaultPath, isShallow: false }, (event) => {
    if ('failure' in event) return logger.warn('Watching the vault failed:', event.failure);
    if ('isReady' in event) return syncAfterFirstScan(indexer);
    const change = { ...event.change, path: withSlashes(relative(vaultPath, event.change.path)) };
    if (change.path.endsWith('.md')) updateIndex(indexer, change);
    events.handle(change);
  });
  stopVaultWatch = () => {
    stopFolderWatch();
    events.stop();
  };
}

/** Stops both watchers at once; events that are still debounced are dropped. */
export function stopWatching(): void {
  pauseInboxWatching();
  stopVaultWatch();
}

export const broadcastVaultEvent = (event: VaultFileEvent): void =>
  sendToMainWindow(IPC_CHANNELS.VAULT_FILE_EVENT, event);

/**
 * Syncs the index once the watcher is ready: its first scan of a large vault takes seconds, in which it misses changes.
 */
function syncAfterFirstScan(indexer: VaultIndexer): void {
  indexer.fullSync().catch((error) => logger.error('fullSync failed:', error));
}

function updateIndex(indexer: VaultIndexer, { type, path }: FileChange): void {
  const report = (what: string) => reportIfOpen(indexer, what, path);
  if (type === 'add' || type === 'change') indexer.upsertNote(path).catch(report('upsertNote failed:'));
  else if (type === 'unlink') indexer.deleteNote(path).catch(report('deleteNote failed:'));
}

const reportIfOpen = (indexer: VaultIndexer, what: string, path: string) => (error: unknown) => {
  if (!indexer.isClosed) logger.error(what, path, error);
};
