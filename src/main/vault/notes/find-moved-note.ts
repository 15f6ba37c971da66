import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { getVaultPath, pathInVault } from '../current-vault';
import { safeJoinVault } from '../files/vault-path';
import { catchUpWithChanges, getIndexer } from '../open-index';
import { extractPreview } from './note-metadata';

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

/** The notes that begin like one of these texts, the newest first: for a note whose place was never remembered. */
export async function findNotesLike(texts: string[]): Promise<string[]> {
  const beginnings = [...new Set(texts.map(extractPreview))].filter((preview) => preview !== undefined);
  const places = beginnings.map(() => '?').join();
  await catchUpWithChanges();
  const sql = `SELECT path FROM notes WHERE preview IN (${places}) ORDER BY mtime_ms DESC`;
  const rows = await getIndexer()
    ?.query(sql, beginnings)
    .catch(() => []);
  return (rows ?? []).map(({ path }) => join(getVaultPath(), String(path)));
}
