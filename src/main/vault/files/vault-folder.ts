import { existsSync, mkdirSync } from 'node:fs';

import { isFolderEmpty } from '../../../platform/files';
import { getVaultPath } from '../current-vault';
import { safeJoinVault } from './vault-path';

/** Vaults that held something when they were last looked at. */
const filled = new Set<string>();

/**
 * Throws when the vault folder is missing. It is never created automatically: if its disk was removed or it was
 * renamed, an empty folder in its place would look as if every note were lost. A mount point stays as an empty folder, and
 * what is written there is hidden when the disk comes back.
 */
export function requireVaultFolder(vaultPath: string): void {
  const isEmpty = isFolderEmpty(vaultPath);
  if (!isEmpty) filled.add(vaultPath);
  if (!existsSync(vaultPath) || (isEmpty && filled.has(vaultPath))) {
    throw new Error(`The vault folder cannot be found: ${vaultPath}`);
  }
}

/** For a vault that somebody opens: if it is empty now, they know. */
export const mayBeEmpty = (vaultPath: string): void => void filled.delete(vaultPath);

/** Creates a folder and its parents, but never the vault folder itself. */
export function makeFolder(folder: string, vaultPath = getVaultPath()): void {
  if (safeJoinVault(vaultPath, folder) !== undefined) requireVaultFolder(vaultPath);
  mkdirSync(folder, { recursive: true });
}
