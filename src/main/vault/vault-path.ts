import { isAbsolute, relative, resolve, sep } from 'node:path';

import { tryTo } from '../../shared/values';

/**
 * The one guard for paths that come from a window, a model or a note: the absolute path, which is in the vault for
 * certain. Links that people put into their vault are theirs to follow.
 */
export function resolveVaultPath(vaultPath: string, path: string): string {
  if (!vaultPath) throw new Error('Vault not configured');
  const root = resolve(vaultPath);
  const target = resolve(root, path);
  const inside = relative(root, target);
  if (inside === '..' || inside.startsWith(`..${sep}`) || isAbsolute(inside)) {
    throw new Error('Path outside vault');
  }
  return target;
}

/** For a path that is only one guess among several. */
export const safeJoinVault = (vaultPath: string, path: string): string | undefined =>
  tryTo(() => resolveVaultPath(vaultPath, path));
