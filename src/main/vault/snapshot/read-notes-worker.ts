import { answerRequests } from '../../../platform/threads';
import { readNotes, readTimes } from './read-notes';

/** Worker thread that helps the snapshot of a large vault with its files. */
const tasks = { readTimes, readNotes, close: () => process.exit() };
export type ReadNotesTasks = typeof tasks;
answerRequests(tasks);
