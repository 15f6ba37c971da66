import { open, rm } from 'node:fs/promises';

import { createNumbered, writeFileAtomic } from '../../../platform/files';
import { changeFile } from '../files/change-file';

/** Never overwrites a note, because many may share a title: a taken name gets a number. Returns the path. */
export const writeNewNote = (path: string, text: string): Promise<string> =>
  createNumbered(path, (free) => changeFile(free, () => createWhole(free, text)), ' ');

async function createWhole(path: string, text: string): Promise<void> {
  await (await open(path, 'wx')).close();
  try {
    await writeFileAtomic(path, text);
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}
