import { foldCase } from '../../../shared/fold-case';
import { endsWithin } from '../../../shared/wait-at-most';
import { truePath } from './true-path';

const GIVE_UP_AFTER_MS = 2_000;

/**
 * The last queued change of each file, by its path without case: many file systems take "Ä.md" and "ä.md" for one file.
 * Where they are two, these merely wait for each other.
 */
const lastChanges = new Map<string, Promise<unknown>>();

/**
 * A lock with a queue for each file, against lost updates: two changes at the same moment would otherwise both read the
 * old text, and the second write would undo the first. Everything that reads a file and writes it back does both inside
 * `change`; whatever replaces or moves a file runs inside one, too. With several paths it waits for all of them. A
 * change whose signal is aborted before its turn is skipped; one that hangs after that frees the queue, so `change` has
 * to check the signal before it writes. Calling this again for the same file inside `change` is a deadlock.
 */
export function changeFile<Result>(
  paths: string | string[],
  change: () => Result | Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  const files = [paths].flat();
  // First by the paths as they are given, which keeps the order of the calls while symbolic links are resolved.
  const changeInTurn = async () =>
    inTurn((await Promise.all(files.map(truePath))).map(foldCase), change, signal);
  return inTurn(
    files.map((file) => `as given: ${foldCase(file)}`),
    changeInTurn,
    signal,
  );
}

async function inTurn<Result>(
  keys: string[],
  change: () => Result | Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  const earlier = Promise.all(keys.map(async (key) => lastChanges.get(key)));
  const result = earlier.then(() => {
    signal?.throwIfAborted();
    return change();
  });
  const ended = earlier
    // After an abort no longer than a while: a lost network drive may never answer.
    .then(() => endsWithin(GIVE_UP_AFTER_MS, result, signal ?? new AbortController().signal))
    .catch(() => {}) // the caller has the error
    .then(() => {
      for (const key of keys) if (lastChanges.get(key) === ended) lastChanges.delete(key);
    });
  for (const key of keys) lastChanges.set(key, ended);
  return result;
}
