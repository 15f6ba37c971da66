import { renameSync } from 'node:fs';

import { fileTime } from '../../shared/file-time';

/** Renames a corrupt file, so that nothing overwrites it and it can still be repaired. Returns its new path. */
export function setAside(path: string): string {
  const kept = `${path}.damaged-${fileTime()}`;
  renameSync(path, kept);
  return kept;
}
