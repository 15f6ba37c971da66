import { type Dirent, opendirSync, readdirSync } from 'node:fs';

import { tryTo } from '../../shared/values';

/** The entries of a folder; none when it cannot be read, or has just been deleted. */
export const listFolder = (path: string): Dirent[] =>
  tryTo(() => readdirSync(path, { withFileTypes: true })) ?? [];

/** Whether a folder is missing or empty, like the mount point of a disk that is away. Reads one entry at most. */
export function isFolderEmpty(path: string): boolean {
  const folder = tryTo(() => opendirSync(path));
  try {
    return !folder?.readSync();
  } finally {
    folder?.closeSync();
  }
}

/** The Markdown files below a folder, relative to it and with "/", without anything hidden and without following links. */
export function listNotes(root: string): string[] {
  const notes: string[] = [];
  const visit = (folder: string) => {
    for (const entry of listFolder(`${root}/${folder}`)) {
      if (entry.name.startsWith('.')) continue;
      if (entry.isDirectory()) visit(`${folder}${entry.name}/`);
      else if (entry.isFile() && entry.name.endsWith('.md')) notes.push(folder + entry.name);
    }
  };
  visit('');
  return notes;
}
