import { statSync } from 'node:fs';

/**
 * Tells whether another file lies at a path than before. A disk that comes back has the same inodes, but another device
 * number while files on it are still open.
 */
export function fileIdentity(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false, bigint: true });
  return stats && `${stats.dev}:${stats.ino}`;
}
