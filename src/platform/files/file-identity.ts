import { statSync } from 'node:fs';

import { ageOf } from '../../shared/stopwatch';

/**
 * Tells whether another file lies at a path than before. A disk that comes back has the same inodes, but another device
 * number while files on it are still open.
 */
export function fileIdentity(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false, bigint: true });
  return stats && `${stats.dev}:${stats.ino}`;
}

/** Tells whether a file was written or replaced since this was asked before: inode, size and time of the last change. */
export function fileState(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false, bigint: true });
  return stats && `${stats.ino}:${stats.size}:${stats.mtimeNs}`;
}

const SETTLED_MS = 3000;

/**
 * Whether the next change of a file will give it another time than this one, in epoch milliseconds. Some file systems count
 * time in steps of two seconds: a file may change once more within one of them.
 */
export const isSettled = (changedAt: number): boolean => Math.abs(ageOf(changedAt)) > SETTLED_MS;
