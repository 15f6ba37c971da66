import { hash } from 'node:crypto';
import { closeSync, constants, fstatSync, openSync, readFileSync, type Stats, statSync } from 'node:fs';

import { tryTo } from '../../../shared/values';

/** Separates the paths in a request to another thread, which copies one string much faster than an array. */
export const SEPARATOR = '\0';

/** SQLite cannot store a longer text. */
const MAX_BYTES = 500_000_000;

const hashOf = (text: Uint8Array): string => hash('sha256', text, 'base64');
/** The hash of an empty text. */
export const EMPTY = hashOf(new Uint8Array());

export interface ReadNote {
  path: string;
  times: readonly number[];
  mode: number;
  /** Identifies the text: a note that was moved or copied has the same one. */
  hash: string;
  text: Uint8Array;
}

/** How many numbers tell whether a note has changed: modification time, change time and size. */
export const TIMES = 3;

const timesIn = ({ mtimeMs, ctimeMs, size }: Stats) => [mtimeMs, ctimeMs, size];

/** Those of all the notes, one after another; zeros for one that is gone. */
export function readTimes(vault: string, paths: string): Float64Array {
  const list = paths.split(SEPARATOR);
  const times = new Float64Array(list.length * TIMES);
  list.forEach((path, index) => {
    const stats = statSync(`${vault}/${path}`, { throwIfNoEntry: false });
    if (stats) times.set(timesIn(stats), index * TIMES);
  });
  return times;
}

/** The notes that can be read. */
export const readNotes = (vault: string, paths: string): ReadNote[] =>
  paths.split(SEPARATOR).flatMap((path) => tryTo(() => readNote(vault, path)) ?? []);

function readNote(vault: string, path: string): ReadNote | undefined {
  const file = openSync(`${vault}/${path}`, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)); // may be a pipe by now
  try {
    const stats = fstatSync(file);
    if (!stats.isFile() || stats.size > MAX_BYTES) return undefined;
    const text = readFileSync(file);
    return { path, times: timesIn(stats), mode: stats.mode & 0o777, hash: hashOf(text), text };
  } finally {
    closeSync(file);
  }
}
