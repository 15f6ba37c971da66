import { closeSync, constants, fstatSync, openSync, readFileSync, type Stats } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';

import { FAILURES, errorOf } from '../../shared/failures';

// Without O_NONBLOCK, already opening a named pipe (FIFO) would block until somebody writes to it. Windows has none.
const FLAGS = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

/** Reads a regular file. Named pipes and devices are refused, because reading them may never end. */
export const readPlainFile = (path: string): Promise<Buffer> =>
  withPlainFile(path, (file) => file.readFile());

export const readPlainText = async (path: string): Promise<string> =>
  (await readPlainFile(path)).toString('utf8');

/** Opens a regular file for as long as `read` takes, to read only a part of it. */
export async function withPlainFile<Result>(
  path: string,
  read: (file: FileHandle) => Promise<Result>,
): Promise<Result> {
  const file = await open(path, FLAGS);
  try {
    requirePlain(await file.stat(), path);
    return await read(file);
  } finally {
    await file.close();
  }
}

export function readPlainFileSync(path: string): Buffer {
  const file = openSync(path, FLAGS);
  try {
    requirePlain(fstatSync(file), path);
    return readFileSync(file);
  } finally {
    closeSync(file);
  }
}

/** Reading a folder fails by itself, with the usual error. */
function requirePlain(stats: Stats, path: string): void {
  if (!stats.isFile() && !stats.isDirectory()) throw errorOf(FAILURES.notRegular, { path });
}
