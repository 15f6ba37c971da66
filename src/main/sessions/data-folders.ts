import { join } from 'node:path';

import { requireVaultPath } from '../vault/current-vault';
import { makeFolder } from '../vault/files/vault-folder';

/** The folder of the vault for all data other than notes. */
export const getMarigroveDir = (): string => ensureFolder('.marigrove');

export const getSessionsDir = (): string => ensureFolder('.marigrove', 'sessions');

/** The sessions folder of any vault, which may not exist yet. */
export const sessionsDirOf = (vaultPath: string): string => join(vaultPath, '.marigrove', 'sessions');

function ensureFolder(...names: string[]): string {
  const vaultPath = requireVaultPath();
  const folder = join(vaultPath, ...names);
  makeFolder(folder, vaultPath);
  return folder;
}
