import { Worker } from 'node:worker_threads';

import type { FolderEvent, FolderWatch } from './folder-watch-worker';
import { scriptUrl } from './folder-watch-worker?worker-file';

/** Reports what changes in a folder from now on; answers how to end that. Nothing is reported after the end. */
export function watchFolder(watch: FolderWatch, report: (event: FolderEvent) => void): () => void {
  const worker = new Worker(scriptUrl, {
    workerData: watch,
    resourceLimits: { maxYoungGenerationSizeMb: 4 }, // the first look leaves much behind that is soon swept up
  });
  worker.on('message', report);
  worker.on('error', (error) => report({ failure: String(error) }));
  worker.unref();
  return () => {
    worker.removeAllListeners('message');
    void worker.terminate();
  };
}
