import { existsSync } from 'node:fs';
import { isAbsolute, relative, sep } from 'node:path';

import { FAILURES, textOf } from '../../../shared/failures';
import { messageOf } from '../../../shared/values';
import { appFolders } from '../../app-folders';
import { followMovedVault, getVaultPath } from '../current-vault';
import { asOnDisk } from './as-on-disk';
import { truePath } from './true-path';
import { expandHome, resolveVaultPath } from './vault-path';

export interface PathCheck {
  valid: boolean;
  /** Empty when the path is invalid. */
  fullPath: string;
  error?: string;
}

const refused = (error: string): PathCheck => ({ valid: false, fullPath: '', error });

/** Validates a path from a model that has to be in the vault. */
export async function validateVaultPath(relativePath: string): Promise<PathCheck> {
  const vault = getVaultPath();
  if (!vault) return refused(FAILURES.noVault.text);
  const path = relativePath.trim();
  if (!path) return refused('Path is empty');
  try {
    return await allowed(resolveVaultPath(vault, followMovedVault(path)));
  } catch (error) {
    return refused(messageOf(error));
  }
}

/** Models write "/Notes/tea.md" for a note of the vault. Only a path that leads nowhere else is taken for one. */
const isFromRoot = (path: string): boolean =>
  /^[/\\](?![/\\])/.test(path) && !existsSync(path.split(/(?<=.)[/\\]/, 1)[0] ?? '');

/** Validates a path for tools that only read in the vault. */
export async function resolvePathToRead(rawPath: string): Promise<PathCheck> {
  const path = expandHome(rawPath.trim());
  const check = await validateVaultPath(path);
  if (check.valid) return check;
  if (/^[/\\]/.test(path)) {
    const inVault = await validateVaultPath(path.slice(1) || '.');
    if (inVault.valid && (isFromRoot(path) || existsSync(inVault.fullPath))) return inVault;
  }
  return check.error === FAILURES.outsideVault.text ? refused(`${check.error}. Read it with bash.`) : check;
}

/** The program's own data folder holds the settings together with their key. */
async function allowed(path: string): Promise<PathCheck> {
  const fullPath = await asOnDisk(path);
  const inside = relative(await truePath(appFolders().data), await truePath(fullPath));
  const isSecret = inside !== '..' && !inside.startsWith(`..${sep}`) && !isAbsolute(inside);
  return isSecret
    ? refused('This folder belongs to the program and holds its keys')
    : { valid: true, fullPath };
}

/** Validates a path for tools that may also work outside the vault, if the model gives an absolute path. */
export async function resolveToolPath(rawPath: string): Promise<PathCheck> {
  // The history of a conversation may hold full paths of a vault that has moved: a new folder would appear there.
  const path = followMovedVault(expandHome(rawPath.trim()));
  if (!path) return refused('Path is empty');
  if (isFromRoot(path)) return refused(textOf(FAILURES.noFolderAtRoot, { path: path.slice(1) }));
  return isAbsolute(path) ? allowed(path) : validateVaultPath(path);
}
