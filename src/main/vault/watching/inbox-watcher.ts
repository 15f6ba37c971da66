import type { EventSink } from '../../../platform/desktop/types';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import { log } from '../../logging/logger';
import { getVaultPath, resolve } from '../current-vault';
import { safeJoinVault } from '../files/vault-path';
import { watchFolder } from './watch-folder';

const logger = log.scope('VaultWatcher');

let stopWatch = () => {};
/** Starts the watcher anew, if a window wants one. */
let restart = () => {};

/**
 * For a vault that was opened again, or whose disk was away: the window still shows the inbox, and the watcher would go on
 * with the old files.
 */
export const watchInboxAgain = (): void => restart();

/** While no vault is open. */
export const pauseInboxWatching = (): void => stopWatch();

/** File watcher for the inbox: notifies the window when one of its direct entries changes. */
export function startWatching(window: EventSink, inboxPath: string): void {
  if (getVaultPath()) resolve(inboxPath); // throws for a path outside the vault
  const tell = () => window.send(IPC_CHANNELS.INBOX_CHANGED);
  restart = () => {
    stopWatch();
    const folder = safeJoinVault(getVaultPath(), inboxPath);
    if (folder === undefined) return;
    stopWatch = watchFolder({ folder, isShallow: true }, (event) => {
      if ('failure' in event) return logger.warn('Watching the inbox failed:', event.failure);
      tell(); // also when it is ready: it misses the notes that come while it is starting
      if ('isReady' in event || event.change.path !== folder) return;
      // The watcher sees a folder that was made or deleted later, but nothing in it.
      restart();
    });
  };
  restart();
}

export function stopInboxWatching(): void {
  stopWatch();
  restart = () => {};
}
