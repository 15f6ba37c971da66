/*
 * Computes the tag list, the note figures and the file type totals straight from the files on
 * disk, without the index. Each exported function walks the vault anew and caches nothing, so its
 * cost grows with the vault. The walks yield paths relative to the vault, which are joined to it
 * again before a file is read. Where a result of `readEach` belongs to one file, it is matched to
 * its path by position, so neither list may be filtered or sorted in between.
 */
import { stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';

import { ageOf } from '../../../shared/stopwatch';
import type { FileTypeStat, VaultStats } from '../../../shared/types/notes';
import { localDay } from '../../local-day';
import { readEach, scanMarkdownFiles, walk } from '../files/vault-walk';
import { parseFrontmatter } from '../notes/frontmatter';
import { creationTimeOf, extractTags } from '../notes/note-figures';
import { readNoteText } from '../notes/note-text';

const RECENT_MS = 7 * 24 * 60 * 60 * 1000;

/** All tags without duplicates, in the order of the notes. */
export async function getAllTags(vaultPath: string): Promise<string[]> {
  const tags = await readEach(await scanMarkdownFiles(vaultPath), async (path) => {
    const { frontmatter } = parseFrontmatter(await readNoteText(join(vaultPath, path)));
    return extractTags(frontmatter);
  });
  return [...new Set(tags.flatMap((found) => found ?? []))];
}

export async function getVaultStats(vaultPath: string): Promise<VaultStats> {
  const notes = await scanMarkdownFiles(vaultPath);
  const bornAt = await readEach(notes, async (path) => {
    return creationTimeOf(await stat(join(vaultPath, path)));
  });
  const recentFiles = notes.flatMap((path, index) => {
    // A note without a creation time gets 0, the year 1970, which keeps it out of the last seven
    // days.
    const time = bornAt[index] ?? 0;
    return ageOf(time) < RECENT_MS ? { name: basename(path, '.md'), date: monthAndDay(time) } : [];
  });
  const folders = new Map<string, number>();
  for (const path of notes) {
    // `a/b/c/n.md` counts for `a/b`. A note at the top of the vault gives an empty string and is
    // left out, so the counts can add up to less than `totalFiles`.
    const folder = path.split('/').slice(0, -1).slice(0, 2).join('/'); // at most two levels
    if (folder) folders.set(folder, (folders.get(folder) ?? 0) + 1);
  }
  return { totalFiles: notes.length, recentFiles, folderDistribution: Object.fromEntries(folders) };
}

const monthAndDay = (time: number): string => localDay(new Date(time)).slice('YYYY-'.length);

export async function getFileTypeStats(vaultPath: string): Promise<FileTypeStat[]> {
  const entries = await walk(
    vaultPath,
    (entry) => entry.isDirectory() && (entry.name.startsWith('.') || entry.name === 'node_modules'),
  );
  const files = entries.filter(({ isFolder }) => !isFolder).map(({ path }) => path);
  const sizes = await readEach(files, async (path) => (await stat(join(vaultPath, path))).size);

  const stats = new Map<string, FileTypeStat>();
  for (const [index, path] of files.entries()) {
    // `A.PNG` and `b.png` share the key `.png`. A dotfile such as `.gitignore` has no extension
    // for `extname`.
    const ext = extname(path).toLowerCase() || '(no ext)';
    const { count, size } = stats.get(ext) ?? { count: 0, size: 0 };
    // A file whose size is missing still counts, with 0 bytes.
    stats.set(ext, { ext, count: count + 1, size: size + (sizes[index] ?? 0) });
  }
  return [...stats.values()].sort((a, b) => b.count - a.count);
}
