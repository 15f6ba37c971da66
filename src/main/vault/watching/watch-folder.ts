import { Worker } from 'node:worker_threads';

import type { FolderEvent, FolderWatch } from './folder-watch-worker';
import { scriptUrl } from './folder-watch-worker?worker-file';

/**
 * Watches a folder for changes in a worker thread. Returns the function that stops the watcher, after which nothing is
 * reported.
 */
export function watchFolder(watch: FolderWatch, report: (event: FolderEvent) => void): () => void {
  const worker = new Worker(scriptUrl, {
    workerData: watch,
    resourceLimits: { maxYoungGenerationSizeMb: 4 }, // early garbage collection after the first scan
  });
  worker.on('message', report);
  worker.on('error', (error) => report({ failure: String(error) }));
  worker.unref();
  return () => {
    worker.removeAllListeners('message');
    void worker.terminate();
  };
}
