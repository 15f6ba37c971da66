import { readFileSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

import { tryTo } from '../../shared/values';
import { askGit } from './ask-git';

/**
 * Tells which of the program's own files in this folder another computer has changed, as far as somebody has fetched from
 * another git repository since then. What is not committed or was not changed there, no pull can have taken.
 */
export function filesPulledSince(time: number, folder: string): (path: string) => boolean {
  const git = gitFolderOf(folder);
  const file = git === undefined ? '' : join(git, 'FETCH_HEAD');
  const isNew = (tryTo(() => statSync(file).mtimeMs) ?? 0) > time;
  const [commit] = isNew ? (tryTo(() => readFileSync(file, 'utf8')) ?? '').split(/\s/) : [];
  if (!commit) return () => false; // the file is empty while git is still fetching
  const before = `HEAD@{${Math.floor(time / 1000) - 1}}`;
  const diff = ['diff', '--name-only', '--no-renames', '--relative', '-z', `${before}...${commit}`];
  const paths = tryTo(() => new Set(askGit(folder, [...diff, '--', '.marigrove']).split('\0')));
  return (path) => paths?.has(path) ?? true;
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
