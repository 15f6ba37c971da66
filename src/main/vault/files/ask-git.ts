import { execFileSync } from 'node:child_process';
import { existsSync, realpathSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** One of them lies in the folder of git until everything is decided, which may take a person days. */
export const UNDECIDED = ['rebase-merge', 'rebase-apply', 'MERGE_HEAD', 'CHERRY_PICK_HEAD', 'REVERT_HEAD'];

/**
 * Asks the git repository that holds a folder, and never takes the lock that the person's own git needs. The settings of a
 * prepared vault may name programs, for the connection, the signatures or the state of the files: none of them runs. Throws
 * where there is no repository, without the time that it takes to start git.
 */
export function askGit(folder: string, args: readonly string[], input = ''): string {
  if (!isInRepository(realpathSync(folder))) throw new Error(`No git repository holds ${folder}`);
  return execFileSync('git', ['-c', 'core.fsmonitor=false', '-c', 'log.showSignature=false', ...args], {
    cwd: folder,
    input,
    stdio: ['pipe', 'pipe', 'ignore'],
    env: { ...process.env, GIT_ALLOW_PROTOCOL: 'none', GIT_OPTIONAL_LOCKS: '0' },
    maxBuffer: 1_000_000_000,
  }).toString();
}

const isInRepository = (folder: string): boolean =>
  existsSync(join(folder, '.git')) || (dirname(folder) !== folder && isInRepository(dirname(folder)));
