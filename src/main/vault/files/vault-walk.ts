import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

interface FoundEntry {
  /** Relative to the root of the walk, with "/" on every system. */
  path: string;
  isFolder: boolean;
}

const MAX_CONCURRENT_READS = 16;

const isHidden = ({ name }: Dirent): boolean => name.startsWith('.');

/**
 * Lists a folder recursively; each folder is followed by its entries. Symbolic links and unreadable folders are left
 * out.
 */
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
  if (root) await visit(''); // an empty root would list the working directory of the program
  return found;
}

export const scanMarkdownFiles = async (root: string): Promise<string[]> =>
  (await walk(root)).flatMap(({ path, isFolder }) => (!isFolder && path.endsWith('.md') ? path : []));

export const scanFolders = async (root: string): Promise<string[]> =>
  (await walk(root)).flatMap(({ path, isFolder }) => (isFolder ? path : []));

/** The folder tree as indented text, for a model. */
export async function buildFolderTree(root: string): Promise<string> {
  const lines = (await scanFolders(root)).map((path) => {
    const names = path.split('/');
    return `${'  '.repeat(names.length - 1)}${names.at(-1)}/\n`;
  });
  return lines.join('');
}

/**
 * Reads files concurrently, which is several times as fast as one after another. Returns the results in the order of
 * the paths; undefined for a failure.
 */
export async function readEach<Path, Content>(
  paths: Path[],
  read: (path: Path) => Promise<Content>,
): Promise<(Content | undefined)[]> {
  const contents: (Content | undefined)[] = Array.from({ length: paths.length });
  const waiting = paths.entries();
  const readWaiting = async () => {
    for (const [index, path] of waiting) contents[index] = await read(path).catch(() => undefined);
  };
  await Promise.all(Array.from({ length: MAX_CONCURRENT_READS }, readWaiting));
  return contents;
}
