import { sessionPaths } from '../../platform/session-files';
import { tryTo } from '../../shared/values';
import { sessionsDirOf } from './data-folders';
import { readVaultPathOf } from './session-summary';

const LOOKED_AT = 50;

/**
 * Where a vault was when its newest conversations were begun. What is stored by the path of a vault finds it again by this
 * after a move, and on another computer. Empty when the conversations cannot be read.
 */
export function findEarlierVaultPaths(vaultPath: string): Set<string> {
  const paths = tryTo(() => sessionPaths(sessionsDirOf(vaultPath))) ?? [];
  return new Set(paths.slice(-LOOKED_AT).map(readVaultPathOf)); // their names begin with the time
}
