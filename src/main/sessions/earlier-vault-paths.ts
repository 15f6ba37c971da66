import { sessionPaths } from '../../platform/session-files';
import { sessionsDirOf } from './data-folders';
import { readVaultPathOf } from './session-summary';

const LOOKED_AT = 50;

/**
 * Where a vault was when its newest conversations were begun. What is stored by the path of a vault finds it again by this
 * after a move, and on another computer.
 */
export function findEarlierVaultPaths(vaultPath: string): Set<string> {
  const newest = sessionPaths(sessionsDirOf(vaultPath)).slice(-LOOKED_AT); // their names begin with the time
  return new Set(newest.map(readVaultPathOf));
}
