import { readFileSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

import { tryTo } from '../../shared/values';

/** Whether somebody has fetched from another repository since then, in the git repository that holds this folder. */
export function hasPulledSince(time: number, folder: string): boolean {
  const git = gitFolderOf(folder);
  if (git === undefined) return false;
  const fetched = statSync(join(git, 'FETCH_HEAD'), { throwIfNoEntry: false });
  return fetched !== undefined && fetched.mtimeMs > time;
}

/** Also for a folder inside of a larger repository, a submodule and a work tree, where ".git" is a file that names it. */
function gitFolderOf(folder: string): string | undefined {
  const path = join(folder, '.git');
  const stats = tryTo(() => statSync(path));
  if (stats?.isDirectory()) return path;
  const [, target] = (stats && /^gitdir: (.+)/.exec(tryTo(() => readFileSync(path, 'utf8')) ?? '')) || [];
  if (target) return resolve(folder, target);
  return dirname(folder) === folder ? undefined : gitFolderOf(dirname(folder));
}
