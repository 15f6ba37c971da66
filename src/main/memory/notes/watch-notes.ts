import { existsSync } from 'node:fs';
import { basename, relative } from 'node:path';

import { log } from '../../logging/logger';
import type { FileChange } from '../../vault/watching/folder-watch-worker';
import { watchFolder } from '../../vault/watching/watch-folder';
import { isAggregate } from './memory-files';
import { forgetNote } from './memory-notes';

interface NoteEvents {
  /** Added and changed notes, also those that the program has written itself. */
  onChanges: (paths: string[]) => void;
  /** The first scan is over, and changes are reported from now on. */
  onReady: () => void;
}

const DEBOUNCE_MS = 400;

const logger = log.scope('memory');

let stopWatching: (() => void) | undefined;

export const isWatchingNotes = (): boolean => stopWatching !== undefined;

/** Starts the file watcher. Changes that follow each other quickly are reported together. */
export function startMemoryFileWatcher(folder: string, { onChanges, onReady }: NoteEvents): void {
  stopMemoryFileWatcher();
  const changed = new Set<string>();
  let timer: NodeJS.Timeout | undefined;
  const report = () => {
    const paths = [...changed];
    changed.clear();
    onChanges(paths);
  };
  const stopFolderWatch = watchFolder({ folder, isShallow: false }, (event) => {
    if ('failure' in event) return logger.warn('Watching the memory notes failed:', event.failure);
    if ('isReady' in event) return onReady();
    if (!isMemoryNote(event.change)) return;
    const { type, path } = event.change;
    if (type !== 'unlink') {
      changed.add(path);
      clearTimeout(timer);
      timer = setTimeout(report, DEBOUNCE_MS);
      return;
    }
    if (existsSync(path)) return; // some editors replace the file when saving
    forgetNote(path);
    logger.info(`memory file removed (DB row 保留，可手动同步): ${relative(folder, path)}`);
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
