import { existsSync } from 'node:fs';

import { sessionPaths } from '../../platform/session-files';
import { tryTo } from '../../shared/values';
import { sessionsDirOf } from './data-folders';
import { readVaultPathOf } from './session-summary';

const LOOKED_AT = 50;

/**
 * The one of these vaults that lies at a new path now, where what is stored by the path of a vault finds it again: its folder is
 * gone, and the newest conversations of the vault were begun there.
 */
export function findMovedVault(vaultPath: string, known: readonly string[]): string | undefined {
  const gone = known.filter((path) => path !== '' && !existsSync(path));
  if (gone.length === 0) return undefined;
  const paths = tryTo(() => sessionPaths(sessionsDirOf(vaultPath))) ?? [];
  const earlier = new Set(paths.slice(-LOOKED_AT).map(readVaultPathOf)); // their names begin with the time
  return gone.find((path) => earlier.has(path));
}
