import { existsSync, realpathSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';

import { watch } from 'chokidar';

import { isTemporaryFile } from '../../platform/files';

/** Watches a folder in a thread of its own: looking through a large one first would hold up the windows. */
export interface FolderWatch {
  folder: string;
  /** Only the entries of the folder itself, each change at once. Otherwise all below, and files once they are whole. */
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

// Links are no part of a vault, and may lead to half the disk; the vault itself may well be one.
const root = existsSync(folder) ? realpathSync(folder) : folder;
const watcher = watch(root, {
  ignoreInitial: true,
  followSymlinks: false,
  ignored: (path) => isIgnored(path.slice(root.length)), // a vault may itself lie in a hidden folder
  depth: isShallow ? 0 : undefined,
  awaitWriteFinish: isShallow ? false : { stabilityThreshold: 300, pollInterval: 100 },
});
for (const type of ['add', 'change', 'unlink', 'addDir', 'unlinkDir'] as const) {
  watcher.on(type, (path) => {
    // With the vault itself gone, taken out with its disk or renamed, none of its notes has been removed.
    if (type.startsWith('unlink') && !isShallow && !existsSync(root)) return;
    send({ change: { type, path: folder + path.slice(root.length) } });
  });
}
watcher.on('ready', () => send({ isReady: true }));
watcher.on('error', (error) => send({ failure: String(error) }));
