import { execFile } from 'node:child_process';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

import { getVaultPath } from '../vault/current-vault';

const TAKES_BACK = /\bgit\s+stash\s+(?:pop|apply)\b(?:\s+-[\w-]+)*(?:\s+["']?(stash@\{\d+\}|\d+))?/;
const STASHES = /\bgit\s+stash\s*(?:$|[\n;&|]|push|save|-)/;

/** Whether a command takes back a stash that it may have made itself, so that nobody knows before what that holds. */
export const takesBackOwnStash = (command: string): boolean =>
  TAKES_BACK.test(command) && STASHES.test(command);

/**
 * Before a command takes back a git stash, the program's own files that the stash holds step aside: git refuses when they have
 * changed since, and conversations always have. They must be in the snapshot, from which they come back after the command.
 */
export async function stepAside(command: string): Promise<void> {
  const [found, asked = 'stash@{0}'] = TAKES_BACK.exec(command) ?? [];
  if (!found) return;
  const vault = getVaultPath();
  const stash = /^\d+$/.test(asked) ? `stash@{${asked}}` : asked;
  const listed = async (...args: string[]) => {
    const { stdout } = await promisify(execFile)('git', args, { cwd: vault, maxBuffer: 100_000_000 });
    return stdout.split('\0').filter(Boolean);
  };
  const own = ['--', '.marigrove'];
  const changedIn = (...what: string[]) =>
    listed('diff', '--name-only', '--no-renames', '--relative', '-z', ...what, ...own);
  const base = `${stash}^1`;
  const held = await changedIn('--diff-filter=d', base, stash).catch(() => []);
  const deleted = await changedIn('--diff-filter=D', base, stash).catch(() => []);
  const untracked = await listed('ls-tree', '-r', '--name-only', '-z', `${stash}^3`, ...own).catch(() => []);
  const changed = [...held, ...deleted];
  if (changed.length + untracked.length === 0) return;
  const tracked = new Set(await listed('ls-files', '-z', ...own));
  const committedSince = new Set(await changedIn('--cached', base));
  for (const path of [...changed, ...untracked]) await rm(join(vault, path), { force: true });

  const change = async (paths: readonly string[], ...args: string[]) => {
    if (paths.length > 0) await listed(...args, '--', ...paths);
  };
  const isCommitted = (path: string) => committedSince.has(path);
  await change(
    changed.filter((path) => tracked.has(path) && !isCommitted(path)),
    'checkout',
  );
  // With what the stash has in the index there is nothing to merge, and so no conflict.
  await change(held.filter(isCommitted), 'checkout', stash);
  await change(deleted.filter(isCommitted), 'rm', '-q', '--cached', '--ignore-unmatch');
}
