import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { getVaultPath, pathInVault } from '../current-vault';
import { safeJoinVault } from '../files/vault-path';
import { getIndexer } from '../open-index';

/**
 * Where a note is now that was renamed or moved, by whomever, also while the program was closed. Any other file is found only
 * when it was moved to another folder while the program ran. Undefined while a file is at its old path. With `since` (epoch
 * milliseconds) that may be another note, which has come to the path after this time.
 */
export async function findMovedNote(file: string, since?: number): Promise<string | undefined> {
  const isInVault = safeJoinVault(getVaultPath(), file) !== undefined;
  if (!isInVault || (since === undefined && existsSync(file))) return undefined;
  const place = await getIndexer()?.findMovedNote(pathInVault(file), since);
  return place && join(getVaultPath(), place);
}
