import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

import { getStoredVaultPath } from '../settings/config-store';

/** Where a vault keeps what is not a note. */
export function getMarigroveDir(): string {
  const vaultPath = getStoredVaultPath();
  if (!vaultPath) throw new Error('Vault path not configured');
  return made(join(vaultPath, '.marigrove'));
}

export const getSessionsDir = (): string => made(join(getMarigroveDir(), 'sessions'));

/** The same folder of any vault, whether it exists or not. */
export const sessionsDirOf = (vaultPath: string): string => join(vaultPath, '.marigrove', 'sessions');

function made(folder: string): string {
  mkdirSync(folder, { recursive: true });
  return folder;
}
