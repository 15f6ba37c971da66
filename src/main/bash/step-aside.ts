import { execFile } from 'node:child_process';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

import { getVaultPath } from '../vault/current-vault';

const TAKES_BACK = /\bgit\s+stash\s+(?:pop|apply)\b(?:\s+-[\w-]+)*(?:\s+["']?(stash@\{\d+\}|\d+))?/;
const STASHES = /\bgit\s+stash\s*(?:$|[\n;&|]|push|save|-)/;

/**
 * Before a command takes back a git stash, the program's own files that the stash holds step aside: git refuses when they have
 * changed since, and conversations always have. They must be in the snapshot, from which they come back after the command.
 */
export async function stepAside(command: string): Promise<void> {
  const [found, asked = 'stash@{0}'] = TAKES_BACK.exec(command) ?? [];
  if (!found || STASHES.test(command)) return;
  const vault = getVaultPath();
  const stash = /^\d+$/.test(asked) ? `stash@{${asked}}` : asked;
  const listed = async (...args: string[]) => {
    const { stdout } = await promisify(execFile)('git', args, { cwd: vault, maxBuffer: 100_000_000 });
    return stdout.split('\0').filter(Boolean);
  };
  const own = ['--', '.marigrove'];
  const changed = await listed('diff', '--name-only', '--relative', '-z', `${stash}^1`, stash, ...own).catch(
    () => [],
  );
  const untracked = await listed('ls-tree', '-r', '--name-only', '-z', `${stash}^3`, ...own).catch(() => []);
  if (changed.length + untracked.length === 0) return;
  const tracked = new Set(await listed('ls-files', '-z', ...own));
  const committedSince = new Set(
    await listed('diff', '--cached', '--name-only', '--relative', '-z', `${stash}^1`, ...own),
  );
  for (const path of [...changed, ...untracked]) await rm(join(vault, path), { force: true });
  const unchanged = changed.filter((path) => tracked.has(path) && !committedSince.has(path));
  if (unchanged.length > 0) await listed('checkout', '--', ...unchanged);
  // With the text of the stash in the index there is nothing to merge, and so no conflict.
  const others = changed.filter((path) => committedSince.has(path));
  if (others.length > 0) await listed('checkout', stash, '--', ...others);
}
