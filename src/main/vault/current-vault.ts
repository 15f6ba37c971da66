import { resolveVaultPath } from './files/vault-path';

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
export const resolve = (path: string): string => resolveVaultPath(currentVault, path);
