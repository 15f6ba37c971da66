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

/** Generated pictures and recordings carry one, so that a file of such a name is the one that was meant. */
const UUID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/;

/**
 * Finds a picture or recording that the program has made, after the vault was moved or synced to another computer: the
 * messages hold its full path.
 */
export function findMovedFile(path: string): string {
  if (!currentVault || existsSync(path)) return path;
  const [, own = ''] = /[\\/]\.marigrove[\\/](.+)$/.exec(path) ?? [];
  if (own) return safeJoinVault(currentVault, join('.marigrove', own.replaceAll('\\', '/'))) ?? path;
  const parts = path.split(/[\\/]/);
  if (!UUID.test(parts.at(-1) ?? '')) return path;
  const ends = parts.map((_, start) => safeJoinVault(currentVault, parts.slice(start).join('/')));
  return ends.find((end) => end !== undefined && existsSync(end)) ?? path;
}
