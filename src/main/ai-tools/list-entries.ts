import { readdirSync, realpathSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';

import { tryTo } from '../../shared/values';
import type { SearchPlace } from './search-worker';

export interface FoundEntry {
  /** Relative to the vault, with "/" on every system. */
  path: string;
  isFolder: boolean;
  /** Undefined when the system does not know the file by this name, which is then not UTF-8. */
  status?: { size: number; mtimeMs: number };
}

/** All folders and the wanted files, depth first, with the status of the first `limit`. Hidden entries are skipped. */
export function listEntries(
  { root, prefix }: SearchPlace,
  {
    isRecursive,
    limit,
    isWanted,
  }: { isRecursive: boolean; limit: number; isWanted: (path: string) => boolean },
): { entries: FoundEntry[]; total: number } {
  const entries: FoundEntry[] = [];
  let total = 0;
  const followed = new Set([realpathSync(root)]); // symbolic links may form a cycle
  const visit = (folder: string) => {
    for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
      if (entry.name.startsWith('.')) continue;
      const path = folder + entry.name;
      const file = join(root, path);
      const target = entry.isSymbolicLink() ? tryTo(() => statSync(file)) : entry;
      if (!target) continue; // a broken symbolic link
      const isFolder = target.isDirectory();
      if ((isFolder || isWanted(path)) && ++total <= limit) {
        const { size, mtimeMs } = tryTo(() => statSync(file)) ?? {};
        entries.push({
          path: prefix + path,
          isFolder,
          ...(size !== undefined && mtimeMs !== undefined && { status: { size, mtimeMs } }),
        });
      }
      if (!isFolder || !isRecursive) continue;
      if (entry.isSymbolicLink()) {
        const real = realpathSync(file);
        if (followed.has(real)) continue;
        followed.add(real);
      }
      tryTo(() => visit(`${path}/`)); // a folder without read permission counts as empty
    }
  };
  visit('');
  return { entries, total };
}

/** A glob for a list may be meant for the name alone, or for the path from the listed folder or from the vault. */
export const matchesEntry = (glob: RegExp, prefix: string, path: string): boolean =>
  [basename(path), path, prefix + path].some((name) => glob.test(name.normalize()));
