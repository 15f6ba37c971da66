import { join } from 'node:path';

import { getVaultPath } from '../vault/file-service';
import { makeFolder } from '../vault/vault-folder';

/** Where a vault keeps what is not a note. */
export const getMarigroveDir = (): string => made('.marigrove');

export const getSessionsDir = (): string => made('.marigrove', 'sessions');

/** The same folder of any vault, whether it exists or not. */
export const sessionsDirOf = (vaultPath: string): string => join(vaultPath, '.marigrove', 'sessions');

function made(...names: string[]): string {
  const vaultPath = getVaultPath();
  if (!vaultPath) throw new Error('Vault path not configured');
  const folder = join(vaultPath, ...names);
  makeFolder(folder, vaultPath);
  return folder;
}
