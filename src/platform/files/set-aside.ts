import { existsSync, renameSync, rmSync } from 'node:fs';

import { fileTime } from '../../shared/file-time';

/** Renames a corrupt file, so that nothing overwrites it and it can still be repaired. Returns its new path. */
export function setAside(path: string): string {
  const kept = `${path}.damaged-${fileTime()}`;
  renameSync(path, kept);
  return kept;
}

/** The same for a damaged SQLite database, which must be closed. Undefined when there is none. */
export function setDatabaseAside(path: string): string | undefined {
  const kept = existsSync(path) ? setAside(path) : undefined;
  // The log belongs to the old file, and would be played into the new one.
  if (kept && existsSync(`${path}-wal`)) renameSync(`${path}-wal`, `${kept}-wal`);
  rmSync(`${path}-shm`, { force: true });
  return kept;
}
