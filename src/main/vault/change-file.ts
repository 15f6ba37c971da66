import { realpathSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/** The last queued change of each file, by its key. */
const lastChanges = new Map<string, Promise<unknown>>();

/**
 * A queue (lock) for each file. Whatever reads a file, changes it and writes it back does all of that in `change`, and
 * so does whatever replaces or moves one: otherwise two changes at the same moment would lose one of them. With several
 * paths it waits for all of them. A change whose signal has fired before its turn is skipped. Never call this for the
 * same file inside of `change`, which would wait for itself.
 */
export async function changeFile<Result>(
  paths: string | string[],
  change: () => Result | Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  const keys = [paths].flat().map(keyOf);
  const result = Promise.all(keys.map(async (key) => lastChanges.get(key))).then(() => {
    signal?.throwIfAborted();
    return change();
  });
  const ended = result
    .catch(() => {})
    .then(() => {
      for (const key of keys) if (lastChanges.get(key) === ended) lastChanges.delete(key);
    });
  for (const key of keys) lastChanges.set(key, ended);
  return result;
}

/** Many file systems take "Ä.md" and "ä.md" for one file; where they are two, these merely wait for each other. */
const keyOf = (path: string): string => truePath(path).normalize().toLowerCase();

/** Symbolic links resolved, also those on the way to a file that does not exist yet. */
function truePath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    const folder = dirname(path);
    return folder === path ? path : join(truePath(folder), basename(path));
  }
}
