import { startThread } from '../../../platform/threads';
import type { IndexPlace, IndexTasks } from './index-worker';
import { scriptUrl } from './index-worker?worker-file';

/** Starts the worker thread that writes an index. */
export const startIndexThread = (place: IndexPlace) =>
  startThread<IndexTasks>(scriptUrl, place, 'The note index has been closed');
