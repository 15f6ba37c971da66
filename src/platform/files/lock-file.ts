import { randomUUID } from 'node:crypto';
import { closeSync, linkSync, openSync, renameSync, rmSync, statSync } from 'node:fs';

import { ageOf, NEVER, startStopwatch, type Stopwatch } from '../../shared/stopwatch';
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
  let seen: { takenAt?: number; elapsed: Stopwatch } = { elapsed: NEVER };
  while (!take(lock)) {
    const takenAt = tryTo(() => statSync(lock).mtimeMs);
    if (takenAt !== seen.takenAt) seen = { takenAt, elapsed: startStopwatch() };
    // The second age is for a clock that was ahead when the lock was taken, or that of a file server.
    const age = takenAt === undefined ? 0 : Math.max(ageOf(takenAt), seen.elapsed());
    if (age > STALE_AFTER_MS) removeStale(lock, takenAt);
    else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY_MS);
  }
  try {
    return change();
  } finally {
    rmSync(lock, { force: true });
  }
}

/**
 * Renames the lock before it deletes it, because only one process succeeds with that. Another one, which has found the
 * same stale lock, would otherwise delete the new lock of the first.
 */
function removeStale(lock: string, takenAt: number | undefined): void {
  const aside = `${lock}-${randomUUID()}`;
  const isStillThere = () => tryTo(() => statSync(lock).mtimeMs) === takenAt;
  if (!isStillThere() || !tryTo(() => [renameSync(lock, aside)])) return;
  // Somebody has taken the lock in between: it is given back.
  if (statSync(aside).mtimeMs !== takenAt) tryTo(() => linkSync(aside, lock));
  rmSync(aside, { force: true });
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
