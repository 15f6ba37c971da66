import { basename } from 'node:path';

import { log } from '../../logging/logger';
import type { FileChange } from '../../vault/watching/folder-watch-worker';
import { watchFolder } from '../../vault/watching/watch-folder';
import { isAggregate } from './memory-files';

interface NoteEvents {
  /** Added and changed notes, then deleted ones; also those that the program has written itself. */
  onChanges: (paths: string[]) => void;
  /** The first scan is over, and changes are reported from now on. */
  onReady: () => void;
}

const DEBOUNCE_MS = 400;
/** The new path of a moved note is reported later than the old one. */
const DELETION_DEBOUNCE_MS = 1000;

const logger = log.scope('memory');

let stopWatching: (() => void) | undefined;

export const isWatchingNotes = (): boolean => stopWatching !== undefined;

/** Starts the file watcher. Changes that follow each other quickly are reported together. */
export function startMemoryFileWatcher(folder: string, { onChanges, onReady }: NoteEvents): void {
  stopMemoryFileWatcher();
  const changed = new Set<string>();
  const deleted = new Set<string>();
  let timer: NodeJS.Timeout | undefined;
  const report = () => {
    const paths = [...changed, ...deleted];
    changed.clear();
    deleted.clear();
    onChanges(paths);
  };
  const stopFolderWatch = watchFolder({ folder, isShallow: false }, (event) => {
    if ('failure' in event) return logger.warn('Watching the memory notes failed:', event.failure);
    if ('isReady' in event) return onReady();
    if (!isMemoryNote(event.change)) return;
    const { type, path } = event.change;
    (type === 'unlink' ? deleted : changed).add(path);
    clearTimeout(timer);
    timer = setTimeout(report, deleted.size > 0 ? DELETION_DEBOUNCE_MS : DEBOUNCE_MS);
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
