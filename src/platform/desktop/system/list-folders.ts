import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';

import { FAILURES, errorOf } from '../../../shared/failures';
import type { FolderList } from '../../../shared/folder-list';

/** The folders in a folder, for a list that the window draws itself. What cannot be read looks empty. */
export async function listFolders(path: string = homedir()): Promise<FolderList> {
  const folder = resolve(path);
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const inside = await Promise.all(
    entries
      .filter((entry) => !entry.name.startsWith('.'))
      .map(async (entry) => {
        const found = { name: entry.name, path: join(folder, entry.name) };
        // A symbolic link to a folder counts as a folder.
        const target = entry.isSymbolicLink() ? await stat(found.path).catch(() => undefined) : entry;
        return target?.isDirectory() ? [found] : [];
      }),
  );
  const parent = dirname(folder);
  return {
    path: folder,
    ...(parent === folder ? {} : { parent }),
    folders: inside.flat().sort((a, b) => a.name.localeCompare(b.name, undefined, { numeric: true })),
  };
}

/** Makes a folder inside another one and lists it; one of that name that is there already is listed as it is. */
export async function createFolder(parent: string, name: string): Promise<FolderList> {
  const path = resolve(parent, name);
  if (!name || basename(path) !== name || dirname(path) !== resolve(parent)) {
    throw errorOf(FAILURES.notAFolderName, { name });
  }
  await mkdir(path).catch(async (error) => {
    if (!(await stat(path).catch(() => undefined))?.isDirectory()) throw error;
  });
  return listFolders(path);
}
