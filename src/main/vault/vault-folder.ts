import { existsSync, mkdirSync } from 'node:fs';

import { getVaultPath } from './file-service';
import { safeJoinVault } from './vault-path';

/**
 * The folder of a vault is the person's own to make. When its disk has been taken out or it has been renamed, an empty
 * one in its place would look as if every note were lost.
 */
export function requireVaultFolder(vaultPath: string): void {
  if (!existsSync(vaultPath)) throw new Error(`The vault folder cannot be found: ${vaultPath}`);
}

/** Makes a folder with its parents, which may lie anywhere; in the vault, never more than what lies below it. */
export function makeFolder(folder: string, vaultPath = getVaultPath()): void {
  if (safeJoinVault(vaultPath, folder) !== undefined) requireVaultFolder(vaultPath);
  mkdirSync(folder, { recursive: true });
}
