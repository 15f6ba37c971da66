import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { resolveVaultPath, safeJoinVault } from './files/vault-path';

let currentVault = '';

/** The vault that file operations work in; empty until one is chosen. */
export const getVaultPath = (): string => currentVault;

export function setVaultPath(path: string): void {
  currentVault = path;
}

export function requireVaultPath(otherwise = 'Vault path not configured'): string {
  if (!currentVault) throw new Error(otherwise);
  return currentVault;
}

/** The absolute path of something in the current vault; throws when there is no vault or the path leaves it. */
export const resolve = (path: string): string => resolveVaultPath(currentVault, findMovedFile(path));

/**
 * Finds a picture or recording that the program has made, after the vault was moved or synced to another computer: the
 * messages hold its full path.
 */
export function findMovedFile(path: string): string {
  const [, rest = ''] = /[\\/]\.marigrove[\\/](.+)$/.exec(path) ?? [];
  if (!rest || !currentVault || existsSync(path)) return path;
  return safeJoinVault(currentVault, join('.marigrove', rest.replaceAll('\\', '/'))) ?? path;
}
