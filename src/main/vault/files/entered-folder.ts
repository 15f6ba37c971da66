import { existsSync } from 'node:fs';
import { isAbsolute, parse, relative } from 'node:path';

import { tryTo } from '../../../shared/values';
import { expandHome, resolveVaultPath, safeJoinVault, withSlashes } from './vault-path';

/**
 * The inbox folder relative to the vault, however somebody has entered it: "/Inbox", "Inbox/" or the full path. Everything
 * that uses it would otherwise look in another place. Throws for a folder outside the vault; empty stands for the default.
 */
export function inboxFolderOf(entered: string, vaultPath: string): string {
  const folder = expandHome(entered.trim());
  if (!vaultPath || folder === '') return folder;
  const isInside = isAbsolute(folder) && safeJoinVault(vaultPath, folder) !== undefined;
  const path = isInside || isElsewhere(folder) ? folder : `./${folder}`;
  return withSlashes(relative(vaultPath, resolveVaultPath(vaultPath, path)));
}

/**
 * The folder for recordings by the same rule, so that it moves with the vault. It may lie outside: then it is returned as
 * it was entered.
 */
export function audioFolderOf(entered: string, vaultPath: string): string {
  const folder = entered.trim();
  const isOtherRoot = safeJoinVault(vaultPath, folder) === undefined && existsSync(folder); // a disk such as "/data"
  const inVault = isOtherRoot || !folder ? undefined : tryTo(() => inboxFolderOf(folder, vaultPath));
  return inVault === undefined ? folder : inVault || '.';
}

/** "/Inbox" and "/Areas/Inbox" mean folders of the vault, "/home/ann/Notes" and "D:\Notes" do not. */
function isElsewhere(folder: string): boolean {
  if (!isAbsolute(folder)) return false;
  const { root } = parse(folder);
  const [first = '', ...others] = folder.slice(root.length).split(/[\\/]/).filter(Boolean);
  return root.length > 1 || (others.length > 0 && existsSync(root + first));
}
