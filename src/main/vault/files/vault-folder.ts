import { existsSync, mkdirSync } from 'node:fs';

import { getVaultPath } from '../current-vault';
import { safeJoinVault } from './vault-path';

/**
 * Throws when the vault folder is missing. It is never created automatically: if its disk was removed or it was
 * renamed, an empty folder in its place would look as if every note were lost.
 */
export function requireVaultFolder(vaultPath: string): void {
  if (!existsSync(vaultPath)) throw new Error(`The vault folder cannot be found: ${vaultPath}`);
}

/** Creates a folder and its parents, but never the vault folder itself. */
export function makeFolder(folder: string, vaultPath = getVaultPath()): void {
  if (safeJoinVault(vaultPath, folder) !== undefined) requireVaultFolder(vaultPath);
  mkdirSync(folder, { recursive: true });
}
