import { readdir, realpath, stat } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';

import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import { getVaultPath, pathInVault } from '../vault/current-vault';
import { validateVaultPath } from '../vault/files/path-validator';
import { withSlashes } from '../vault/files/vault-path';
import { defineTool } from './define-tool';
import { tryExpression, vaultGlobToRegex } from './search-walk';

const MAX_ENTRIES = 200;

const DESCRIPTION = `List files and directories in a vault folder.
Returns file names, sizes, and modification times.
Supports glob patterns for filtering (e.g. "**/*.md", "folder/**/*.png"). Folders below this one are listed only with recursive.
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
    const filter = glob ? tryExpression(() => vaultGlobToRegex(glob, getVaultPath())) : undefined;
    if (filter instanceof Error) return { error: textOf(FAILURES.invalidGlob, { reason: filter.message }) };
    const found = await listDirectory(fullPath, { recursive, filter, signal });
    const withPath = async (entry: FoundEntry) => ({
      path: pathInVault(entry.path),
      ...(await describe(entry)),
    });
    return {
      path: shownPath,
      entries: await Promise.all(found.slice(0, MAX_ENTRIES).map(recursive ? withPath : describe)),
      total: found.length,
      truncated: found.length > MAX_ENTRIES,
      hint: hintFor(found.length, !recursive && /[/\\]/.test(glob ?? '')),
    };
  },
});

/** Without it, a model takes a part of the files for all of them. */
function hintFor(count: number, isCutToFolder: boolean): string | undefined {
  if (count > MAX_ENTRIES) {
    return `Only ${MAX_ENTRIES} of ${count} entries are listed, in no order. Use the tool glob, which begins with the newest files, or a narrower path.`;
  }
  return isCutToFolder
    ? 'Only this folder was listed. Set recursive for the folders below it, or use the tool glob.'
    : undefined;
}

interface FoundEntry {
  path: string;
  isFolder: boolean;
}

/** All folders and the files of which the name or the path matches, depth first. Hidden entries are skipped. */
async function listDirectory(
  root: string,
  { recursive, filter, signal }: { recursive: boolean; filter?: RegExp; signal: AbortSignal },
): Promise<FoundEntry[]> {
  const found: FoundEntry[] = [];
  const followed = new Set([await realpath(root)]); // symbolic links may form a cycle
  const isWanted = (path: string) =>
    !filter ||
    [basename(path), withSlashes(relative(root, path)), pathInVault(path)].some((name) => filter.test(name));
  const visit = async (folder: string) => {
    signal.throwIfAborted();
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      if (entry.name.startsWith('.')) continue;
      const path = join(folder, entry.name);
      const target = entry.isSymbolicLink() ? await stat(path).catch(() => undefined) : entry;
      if (!target) continue; // a broken symbolic link
      const isFolder = target.isDirectory();
      if (isFolder || isWanted(path)) found.push({ path, isFolder });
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
