/*
 * Keeps one watch on the inbox folder, replaced at each start, and turns its changes into a
 * message that names no file. Failures only reach the log.
 */
import type { EventSink } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { log } from '../logging/logger';
import { getVaultPath, resolve } from './file-service';
import { watchFolder } from './watch-folder';

const logger = log.scope('VaultWatcher');

let stopWatch = () => {};

/** File watcher for the inbox: notifies the window when one of its direct entries changes. */
export function startWatching(window: EventSink, inboxPath: string): void {
  // Comes before the vault check, so that a start without a vault still ends the earlier watch.
  stopWatch();
  if (!getVaultPath()) return;
  stopWatch = watchFolder({ folder: resolve(inboxPath), isShallow: true }, (event) => {
    if ('change' in event) window.send(IPC_CHANNELS.INBOX_CHANGED);
    else if ('failure' in event) logger.warn('Watching the inbox failed:', event.failure);
  });
}

export const stopInboxWatching = (): void => stopWatch();
