import { answerRequests } from '../../platform/threads';
import { readFiles, readTimes } from './read-files';

/** Worker thread that helps the snapshot of a large vault with its files. */
const tasks = { readTimes, readFiles, close: () => process.exit() };
export type ReadFilesTasks = typeof tasks;
answerRequests(tasks);
