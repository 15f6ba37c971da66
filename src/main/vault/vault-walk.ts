import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

interface FoundEntry {
  /** Relative to where the walk began, with "/" on every system. */
  path: string;
  isFolder: boolean;
}

const READERS = 16;

const isHidden = ({ name }: Dirent): boolean => name.startsWith('.');

/** Everything below a folder, each folder followed by what it holds. Links and unreadable folders are left out. */
export async function walk(root: string, isSkipped = isHidden): Promise<FoundEntry[]> {
  const found: FoundEntry[] = [];
  const visit = async (folder: string) => {
    for (const entry of await readdir(join(root, folder), { withFileTypes: true }).catch(() => [])) {
      if (isSkipped(entry) || !(entry.isFile() || entry.isDirectory())) continue;
      const path = folder + entry.name;
      found.push({ path, isFolder: entry.isDirectory() });
      if (entry.isDirectory()) await visit(`${path}/`);
    }
  };
  if (root) await visit(''); // without a vault there is nothing to see, least of all the program's own folder
  return found;
}

export const scanMarkdownFiles = async (root: string): Promise<string[]> =>
  (await walk(root)).flatMap(({ path, isFolder }) => (!isFolder && path.endsWith('.md') ? path : []));

export const scanFolders = async (root: string): Promise<string[]> =>
  (await walk(root)).flatMap(({ path, isFolder }) => (isFolder ? path : []));

/** The folders as an indented text, as a model reads them best. */
export async function buildFolderTree(root: string): Promise<string> {
  const lines = (await scanFolders(root)).map((path) => {
    const names = path.split('/');
    return `${'  '.repeat(names.length - 1)}${names.at(-1)}/\n`;
  });
  return lines.join('');
}

/** Reads many files side by side: one after the other they would take several times as long. Answers in their order. */
export async function readEach<Path, Content>(
  paths: Path[],
  read: (path: Path) => Promise<Content>,
): Promise<(Content | undefined)[]> {
  const contents: (Content | undefined)[] = Array.from({ length: paths.length });
  const waiting = paths.entries();
  const readWaiting = async () => {
    for (const [index, path] of waiting) contents[index] = await read(path).catch(() => undefined);
  };
  await Promise.all(Array.from({ length: READERS }, readWaiting));
  return contents;
}
