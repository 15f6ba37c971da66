import { renameSync } from 'node:fs';

/** Moves a file that cannot be read out of the way, so that nothing ever overwrites it; answers its new path. */
export function setAside(path: string): string {
  const stamp = new Date().toISOString().replace(/[:.]/g, '-');
  const kept = `${path}.damaged-${stamp}`;
  renameSync(path, kept);
  return kept;
}
