import { existsSync, statfsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

import { FAILURES, errorOf } from '../../shared/failures';
import { codeOf, messageOf, tryTo } from '../../shared/values';

export const isFull = (error: unknown): boolean =>
  /ENOSPC|SQLITE_FULL/.test(`${codeOf(error)} ${messageOf(error)}`);

/** Says of a full disk which one it is, and how much room these files need on it. */
export async function withRoom<Result>(
  work: () => Result | Promise<Result>,
  paths: () => readonly string[],
  place: string,
): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    if (!isFull(error)) throw error;
    const sizes = paths().map((path) => tryTo(() => statSync(path).size) ?? 0);
    const { bavail, bsize } = statfsSync(firstExisting(place));
    throw errorOf(FAILURES.diskFull, {
      folder: place,
      needed: String(Math.ceil(sizes.reduce((sum, size) => sum + size, 0) / 1e6)),
      free: String(Math.floor((bavail * bsize) / 1e6)),
    });
  }
}

/** On a full disk not even the folder could be made. */
const firstExisting = (path: string): string => (existsSync(path) ? path : firstExisting(dirname(path)));
