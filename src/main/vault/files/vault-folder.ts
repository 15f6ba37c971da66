import { existsSync, mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';

import { isFolderEmpty } from '../../../platform/files';
import { FAILURES, errorOf } from '../../../shared/failures';
import { getVaultPath } from '../current-vault';
import { safeJoinVault } from './vault-path';

/** Vaults that hold something: their notes, or at least the program's own folder. */
const filled = new Set<string>();

/** For a vault that was opened before: it is no longer empty. */
export const mustBeFilled = (vaultPath: string): void => void filled.add(vaultPath);
/** For a vault that somebody chooses: if it is empty now, they know. */
export const mayBeEmpty = (vaultPath: string): void => void filled.delete(vaultPath);

/**
 * Whether the disk of a vault is away. Its mount point may stay as an empty folder, and what is written there is hidden
 * when the disk comes back.
 */
export function isVaultMissing(vaultPath: string): boolean {
  const isEmpty = isFolderEmpty(vaultPath);
  if (!isEmpty) filled.add(vaultPath);
  return isEmpty && (filled.has(vaultPath) || !existsSync(vaultPath));
}

/**
 * Throws when the vault folder is missing. It is never created automatically: if its disk was removed or it was
 * renamed, an empty folder in its place would look as if every note were lost.
 */
export function requireVaultFolder(vaultPath: string): void {
  if (isVaultMissing(vaultPath)) throw errorOf(FAILURES.vaultMissing, { path: vaultPath });
}

/** For lists: an empty one would look as if everything in the vault were lost. */
export function requireCurrentVault(): void {
  const vaultPath = getVaultPath();
  if (vaultPath) requireVaultFolder(vaultPath);
}

/** Creates a folder and its parents, but never the vault folder itself. Returns the topmost one that was missing. */
export function makeFolder(folder: string, vaultPath = getVaultPath()): string | undefined {
  if (safeJoinVault(vaultPath, folder) !== undefined) requireVaultFolder(vaultPath);
  return mkdirSync(folder, { recursive: true });
}

/** The same for a folder outside the vault, which may lie on a lost network drive that never answers. */
export async function makeFolderAnywhere(folder: string, vaultPath = getVaultPath()): Promise<void> {
  if (safeJoinVault(vaultPath, folder) !== undefined) requireVaultFolder(vaultPath);
  await mkdir(folder, { recursive: true });
}
