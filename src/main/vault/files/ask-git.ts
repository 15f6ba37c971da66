import { execFileSync } from 'node:child_process';
import { readFileSync, realpathSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

/** One of them lies in the folder of git until everything is decided, which may take a person days. */
export const UNDECIDED = ['rebase-merge', 'rebase-apply', 'MERGE_HEAD', 'CHERRY_PICK_HEAD', 'REVERT_HEAD'];

/**
 * Asks the git repository that holds a folder, and never takes the lock that the person's own git needs. The settings of a
 * prepared vault may name programs, for the connection, the signatures or the state of the files: none of them runs. Throws
 * where there is no repository, without the time that it takes to start git.
 */
export function askGit(folder: string, args: readonly string[], input = ''): string {
  if (!findGitFolder(realpathSync(folder))) throw new Error(`No git repository holds ${folder}`);
  return execFileSync('git', ['-c', 'core.fsmonitor=false', '-c', 'log.showSignature=false', ...args], {
    cwd: folder,
    input,
    stdio: ['pipe', 'pipe', 'ignore'],
    env: { ...process.env, GIT_ALLOW_PROTOCOL: 'none', GIT_OPTIONAL_LOCKS: '0' },
    maxBuffer: 1_000_000_000,
  }).toString();
}

/** In a work tree and in a submodule, ".git" is a file that names the folder. */
export function findGitFolder(folder: string): string | undefined {
  const path = join(folder, '.git');
  const stats = statSync(path, { throwIfNoEntry: false });
  if (stats?.isDirectory()) return path;
  if (stats) return resolve(folder, readFileSync(path, 'utf8').replace('gitdir:', '').trim());
  return dirname(folder) === folder ? undefined : findGitFolder(dirname(folder));
}
