import { readdir, realpath, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import { validateVaultPath } from '../vault/files/path-validator';
import { defineTool } from './define-tool';

const MAX_ENTRIES = 200;

const DESCRIPTION = `List files and directories in a vault folder.
Returns file names, sizes, and modification times.
Supports glob patterns for filtering (e.g. "**/*.md", "folder/**/*.png").
Use this to explore vault structure before reading or editing files.`;

export const listFilesTool = defineTool({
  name: 'list_files',
  label: 'List Files',
  description: DESCRIPTION,
  parameters: Type.Object({
    path: Type.String({ default: '.', description: 'Directory path relative to vault root (default ".")' }),
    recursive: Type.Optional(
      Type.Boolean({ default: false, description: 'List recursively (default false)' }),
    ),
    glob: Type.Optional(Type.String({ description: 'Glob filter for file names (e.g. "**/*.md", "*.png")' })),
  }),
  parallel: true,
  failure: FAILURES.listFailed,
  async run({ path, recursive = false, glob }, signal) {
    const shownPath = path.trim() || '.';
    const { fullPath, error } = await validateVaultPath(shownPath);
    if (error) return { error };
    if (!(await stat(fullPath)).isDirectory()) return { error: textOf(FAILURES.notAFolder) };
    const found = await listDirectory(fullPath, { recursive, glob, signal });
    return {
      path: shownPath,
      entries: await Promise.all(found.slice(0, MAX_ENTRIES).map(describe)),
      total: found.length,
      truncated: found.length > MAX_ENTRIES,
    };
  },
});

interface FoundEntry {
  path: string;
  isFolder: boolean;
}

/** All folders and the files that match the glob, depth first. Hidden entries are skipped. */
async function listDirectory(
  root: string,
  { recursive, glob, signal }: { recursive: boolean; glob?: string; signal: AbortSignal },
): Promise<FoundEntry[]> {
  const found: FoundEntry[] = [];
  const followed = new Set([await realpath(root)]); // symbolic links may form a cycle
  const visit = async (folder: string) => {
    signal.throwIfAborted();
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      if (entry.name.startsWith('.')) continue;
      const path = join(folder, entry.name);
      const target = entry.isSymbolicLink() ? await stat(path).catch(() => undefined) : entry;
      if (!target) continue; // a broken symbolic link
      const isFolder = target.isDirectory();
      if (isFolder || !glob || simpleGlobMatch(entry.name, glob)) found.push({ path, isFolder });
      if (!isFolder || !recursive) continue;
      if (entry.isSymbolicLink()) {
        const real = await realpath(path);
        if (followed.has(real)) continue;
        followed.add(real);
      }
      await visit(path).catch(() => signal.throwIfAborted()); // a folder without read permission counts as empty
    }
  };
  await visit(root);
  return found;
}

/** Without size and date when the system does not know the file by this name, which is then not UTF-8. */
async function describe({ path, isFolder }: FoundEntry) {
  const name = basename(path);
  const type = isFolder ? 'dir' : 'file';
  const status = await stat(path).catch(() => undefined);
  const modified = status?.mtime.toISOString().slice(0, 10);
  return isFolder ? { name, type, modified } : { name, type, size: status?.size, modified };
}

/** Matches names, not paths: a leading "any depth" is ignored, and a pattern that names folders matches no file. */
function simpleGlobMatch(fileName: string, pattern: string): boolean {
  const wanted = pattern.startsWith('**/') ? pattern.slice(3) : pattern;
  return wanted.startsWith('*.') ? fileName.endsWith(wanted.slice(1)) : fileName === wanted;
}
