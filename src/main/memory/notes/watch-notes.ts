import { basename } from 'node:path';

import { log } from '../../logging/logger';
import type { FileChange } from '../../vault/watching/folder-watch-worker';
import { watchFolder } from '../../vault/watching/watch-folder';
import { isAggregate } from './memory-files';

const DEBOUNCE_MS = 400;

const logger = log.scope('memory');

let stopWatching: (() => void) | undefined;

export const isWatchingNotes = (): boolean => stopWatching !== undefined;

/**
 * Starts the file watcher. It tells that notes have changed, but not which ones: it misses some of those that git writes and
 * deletes at once, and what was changed during its first scan.
 */
export function startMemoryFileWatcher(folder: string, report: () => void): void {
  stopMemoryFileWatcher();
  let timer: NodeJS.Timeout | undefined;
  const stopFolderWatch = watchFolder({ folder, isShallow: false }, (event) => {
    if ('failure' in event) return logger.warn('Watching the memory notes failed:', event.failure);
    if ('change' in event && !isMemoryNote(event.change)) return;
    clearTimeout(timer);
    timer = setTimeout(report, DEBOUNCE_MS);
  });
  stopWatching = () => {
    stopFolderWatch();
    clearTimeout(timer);
  };
  logger.info(`memory file watcher started: ${folder}`);
}

export function stopMemoryFileWatcher(): void {
  stopWatching?.();
  stopWatching = undefined;
}

const isMemoryNote = ({ type, path }: FileChange): boolean =>
  !type.endsWith('Dir') && path.endsWith('.md') && !isAggregate(basename(path));
