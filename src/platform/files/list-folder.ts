import { type Dirent, readdirSync } from 'node:fs';

import { tryTo } from '../../shared/values';

/** The entries of a folder; none when it cannot be read, or has just been deleted. */
export const listFolder = (path: string): Dirent[] =>
  tryTo(() => readdirSync(path, { withFileTypes: true })) ?? [];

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
