import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { fileTime } from '../../shared/file-time';
import { tryTo } from '../../shared/values';
import { fileState } from './file-identity';
import { rememberOwnChange } from './own-changes';

/** Renames a corrupt file, so that nothing overwrites it and it can still be repaired. Returns its new path. */
export function setAside(path: string, reason = 'damaged'): string {
  const kept = `${path}.${reason}-${fileTime()}`;
  const before = fileState(path);
  renameSync(path, kept);
  rememberOwnChange(kept);
  rememberOwnChange(path, { before });
  return kept;
}

/**
 * The same for a damaged SQLite database that can be rebuilt. It must be closed. Only its newest copy is kept. Undefined when
 * there is none.
 */
export function setDatabaseAside(path: string): string | undefined {
  const older = tryTo(() => readdirSync(dirname(path))) ?? [];
  const kept = existsSync(path) ? setAside(path) : undefined;
  if (kept) {
    for (const name of older.filter((other) => other.startsWith(`${basename(path)}.damaged-`))) {
      rmSync(join(dirname(path), name), { force: true });
    }
  }
  // The log belongs to the old file, and would be played into the new one.
  if (kept && existsSync(`${path}-wal`)) renameSync(`${path}-wal`, `${kept}-wal`);
  rmSync(`${path}-shm`, { force: true });
  return kept;
}
