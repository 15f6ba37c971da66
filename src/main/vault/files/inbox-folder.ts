import { existsSync } from 'node:fs';
import { dirname, isAbsolute, parse, relative } from 'node:path';

import { expandHome, resolveVaultPath, safeJoinVault, withSlashes } from './vault-path';

/**
 * The inbox folder relative to the vault, however somebody has entered it: "/Inbox", "Inbox/" or the full path. Everything
 * that uses it would otherwise look in another place. Throws for a folder outside the vault; empty stands for the default.
 */
export function inboxFolderOf(entered: string, vaultPath: string): string {
  const folder = expandHome(entered.trim());
  if (!vaultPath || folder === '') return folder;
  const isInside = isAbsolute(folder) && safeJoinVault(vaultPath, folder) !== undefined;
  // "/Inbox" means a folder of the vault, "/home/ann/Notes" does not.
  const isElsewhere = isAbsolute(folder) && !isInside && isOnThisComputer(dirname(folder));
  const path = isInside || isElsewhere ? folder : `./${folder}`;
  return withSlashes(relative(vaultPath, resolveVaultPath(vaultPath, path)));
}

const isOnThisComputer = (folder: string): boolean => folder !== parse(folder).root && existsSync(folder);
