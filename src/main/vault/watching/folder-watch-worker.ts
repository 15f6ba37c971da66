import { existsSync, lstatSync, realpathSync, type Stats } from 'node:fs';
import { basename, dirname, relative } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';

import { watch } from 'chokidar';

import { isTemporaryFile } from '../../../platform/files';

/**
 * Options of the file watcher. It runs in a worker thread, because the first scan of a large folder would block the
 * windows.
 */
export interface FolderWatch {
  folder: string;
  /**
   * Watches only the direct entries of the folder, without delay. Otherwise all levels are watched, and files are
   * reported when they are completely written.
   */
  isShallow: boolean;
}

export interface FileChange {
  type: 'add' | 'change' | 'unlink' | 'addDir' | 'unlinkDir';
  path: string;
}

export type FolderEvent = { change: FileChange } | { isReady: true } | { failure: string };

const { folder, isShallow } = workerData as FolderWatch;
const send = (event: FolderEvent) => parentPort?.postMessage(event);
const HIDDEN = isShallow ? /(?:^|[\\/])\./ : /(?:^|[\\/])\.|node_modules/;
const isIgnored = (below: string) => HIDDEN.test(below) || isTemporaryFile(below);

const seen = new Set<string>();
/**
 * Temporary file of another program, which was renamed before anybody looked. For each one, chokidar would read the whole
 * folder again: a word replaced in 2,000 notes then took minutes to arrive.
 */
function isGone(path: string, stats?: Stats): boolean {
  if (stats) seen.add(path);
  const isBelow = path.length > root.length; // the watched folder itself may be made later
  const isFolderItself = basename(path) === basename(dirname(path)); // its removal is reported as "folder/folder"
  if (!isBelow || isFolderItself || seen.has(path) || lstatSync(path, { throwIfNoEntry: false }))
    return false;
  return existsSync(dirname(path)); // otherwise a "/" may stand for a backslash in the name, which chokidar replaces
}

// Symbolic links in the vault are not followed, because they may lead anywhere. The vault folder itself may be one.
const root = existsSync(folder) ? realpathSync(folder) : folder;
const watcher = watch(root, {
  ignoreInitial: true,
  followSymlinks: false,
  // Relative to the vault, which itself may be in a hidden folder.
  ignored: (path, stats) => isIgnored(path.slice(root.length)) || isGone(path, stats),
  depth: isShallow ? 0 : undefined,
  awaitWriteFinish: isShallow ? false : { stabilityThreshold: 300, pollInterval: 100 },
});
for (const type of ['add', 'change', 'unlink', 'addDir', 'unlinkDir'] as const) {
  watcher.on(type, (path) => {
    // When the vault folder itself disappears, because it was renamed or its disk removed, its notes do not count as
    // deleted.
    if (type.startsWith('unlink') && !isShallow && !existsSync(root)) return;
    if (relative(root, path).startsWith('..')) return; // until it comes back, chokidar also reports links beside it
    send({ change: { type, path: folder + path.slice(root.length) } });
  });
}
watcher.on('ready', () => send({ isReady: true }));
watcher.on('error', (error) => send({ failure: String(error) }));
