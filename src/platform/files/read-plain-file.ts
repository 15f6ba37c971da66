import { closeSync, constants, fstatSync, openSync, readFileSync, type Stats } from 'node:fs';
import { open } from 'node:fs/promises';

// Without O_NONBLOCK, already opening a named pipe (FIFO) would block until somebody writes to it. Windows has none.
const FLAGS = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

/** Reads a regular file. Named pipes and devices are refused, because reading them may never end. */
export async function readPlainFile(path: string): Promise<Buffer> {
  const file = await open(path, FLAGS);
  try {
    requirePlain(await file.stat(), path);
    return await file.readFile();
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
  if (!stats.isFile() && !stats.isDirectory()) throw new Error(`Not a regular file: ${path}`);
}
