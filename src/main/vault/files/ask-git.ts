import { execFileSync } from 'node:child_process';

/**
 * Asks the git repository that holds a folder, and never takes the lock that the person's own git needs. The settings of a
 * prepared vault may name programs, for the connection, the signatures or the state of the files: none of them runs.
 */
export const askGit = (folder: string, args: readonly string[], input = ''): string =>
  execFileSync('git', ['-c', 'core.fsmonitor=false', '-c', 'log.showSignature=false', ...args], {
    cwd: folder,
    input,
    stdio: ['pipe', 'pipe', 'ignore'],
    env: { ...process.env, GIT_ALLOW_PROTOCOL: 'none', GIT_OPTIONAL_LOCKS: '0' },
    maxBuffer: 1_000_000_000,
  }).toString();
