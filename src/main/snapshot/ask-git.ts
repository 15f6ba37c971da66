import { execFileSync } from 'node:child_process';

/**
 * Asks the git repository that holds a folder, without any fetch: the settings of a prepared vault may name a program for the
 * connection, which git would run for each object that is missing.
 */
export const askGit = (folder: string, args: readonly string[], input = ''): string =>
  execFileSync('git', args, {
    cwd: folder,
    input,
    stdio: ['pipe', 'pipe', 'ignore'],
    env: { ...process.env, GIT_ALLOW_PROTOCOL: 'none' },
    maxBuffer: 100_000_000,
  }).toString();
