import { closeSync, openSync, rmSync, statSync } from 'node:fs';

import { tryTo } from '../../shared/values';

/** A lock that is older was left by a killed process: nobody holds one for so long. */
const STALE_AFTER_MS = 5_000;
const RETRY_MS = 5;

/**
 * A lock between processes for a short synchronous change of a file, which would otherwise lose what another program
 * writes at the same moment (lost update). Blocks while another process holds it.
 */
export function withLockFile<Result>(path: string, change: () => Result): Result {
  const lock = `${path}.lock`;
  let seen: { takenAt?: number; at: number } = { at: 0 };
  while (!take(lock)) {
    const takenAt = tryTo(() => statSync(lock).mtimeMs);
    if (takenAt !== seen.takenAt) seen = { takenAt, at: performance.now() };
    // The second age is for a clock that was ahead when the lock was taken, or that of a file server.
    const age = takenAt === undefined ? 0 : Math.max(Date.now() - takenAt, performance.now() - seen.at);
    if (age > STALE_AFTER_MS) rmSync(lock, { force: true });
    else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY_MS);
  }
  try {
    return change();
  } finally {
    rmSync(lock, { force: true });
  }
}

function take(lock: string): boolean {
  try {
    closeSync(openSync(lock, 'wx'));
    return true;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST') return false;
    throw error;
  }
}
