import { renameSync } from 'node:fs';

import { fileTime } from '../../shared/file-time';

/** Moves a file that cannot be read out of the way, so that nothing ever overwrites it; answers its new path. */
export function setAside(path: string): string {
  const kept = `${path}.damaged-${fileTime()}`;
  renameSync(path, kept);
  return kept;
}
