import { homedir } from 'node:os';
import { isAbsolute, join, relative, resolve, sep } from 'node:path';

import { FAILURES, errorOf } from '../../../shared/failures';
import { tryTo } from '../../../shared/values';

/**
 * Guard against path traversal, for every path that comes from a window, a model or a note: returns the absolute path,
 * or throws when it is outside the vault. Symbolic links inside the vault are allowed, because people created them.
 */
export function resolveVaultPath(vaultPath: string, path: string): string {
  if (!vaultPath) throw errorOf(FAILURES.noVault);
  const root = resolve(vaultPath);
  const target = resolve(root, path);
  const inside = relative(root, target);
  if (inside === '..' || inside.startsWith(`..${sep}`) || isAbsolute(inside)) {
    throw errorOf(FAILURES.outsideVault);
  }
  return target;
}

/** Models write the home folder as "~", as in a shell. */
export const expandHome = (path: string): string =>
  /^~(?=[/\\]|$)/.test(path) ? join(homedir(), path.slice(1)) : path;

/** Uses "/" as separator. On other systems than Windows a backslash is an ordinary character of a file name. */
export const withSlashes = (path: string): string => (sep === '\\' ? path.replaceAll('\\', '/') : path);

/** Like `resolveVaultPath`, but returns undefined instead of throwing. */
export const safeJoinVault = (vaultPath: string, path: string): string | undefined =>
  tryTo(() => resolveVaultPath(vaultPath, path));

/** The path as the agent's tools take it: relative to the vault for a file in it, else in full. */
export function pathForTools(vaultPath: string, path: string): string {
  const inVault = safeJoinVault(vaultPath, path);
  return inVault ? withSlashes(relative(resolve(vaultPath), inVault)) : path;
}
