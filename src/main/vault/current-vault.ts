import { existsSync } from 'node:fs';
import { relative } from 'node:path';

import { resolveVaultPath, safeJoinVault, withSlashes } from './files/vault-path';

let currentVault = '';

/** The vault that file operations work in; empty until one is chosen. */
export const getVaultPath = (): string => currentVault;

export function setVaultPath(path: string): void {
  currentVault = path;
}

export function requireVaultPath(otherwise = 'Vault path not configured'): string {
  if (!currentVault) throw new Error(otherwise);
  return currentVault;
}

/** The absolute path of something in the current vault; throws when there is no vault or the path leaves it. */
export const resolve = (path: string): string => resolveVaultPath(currentVault, findMovedFile(path));

/** The path of a file in the current vault, as people and models read it. */
export const pathInVault = (path: string): string => withSlashes(relative(currentVault, path));

/** Where each vault was when its conversations were begun, here and on other computers; with "/". */
const earlierPaths = new Map<string, Set<string>>();

/** For the current vault. */
export function rememberVaultPath(path: string): void {
  const known = earlierPaths.get(currentVault) ?? new Set();
  earlierPaths.set(currentVault, known);
  if (path && path !== currentVault) known.add(path.replaceAll('\\', '/'));
}

/** The present path of a file whose full path is from before the vault was moved, or from another computer. */
export function followMovedVault(path: string): string {
  const asked = path.replaceAll('\\', '/');
  // Looks at the disk last and seldom: a lost network drive would hold up the program.
  const earlier = [...(earlierPaths.get(currentVault) ?? [])].find(
    (vault) => asked.startsWith(`${vault}/`) && !existsSync(vault),
  );
  return (earlier && safeJoinVault(currentVault, asked.slice(earlier.length + 1))) || path;
}

/** The same for what the program itself has made, such as a picture or a recording: the messages hold its full path. */
export function findMovedFile(path: string): string {
  const [, own] = /^(?:[\\/]|[a-z]:).*?[\\/](\.marigrove[\\/].+)$/i.exec(path) ?? [];
  if (!own || !currentVault || existsSync(path)) return followMovedVault(path);
  return safeJoinVault(currentVault, own.replaceAll('\\', '/')) ?? path;
}
