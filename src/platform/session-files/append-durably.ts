import {
  closeSync,
  constants,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readSync,
  writeSync,
} from 'node:fs';

import { rememberOwnChange } from '../files';

/**
 * Appends lines to a file with fsync: they are on disk when this returns. On an error, the file is truncated to what it
 * was before. Returns false when the file is missing or empty.
 */
export function appendDurably(path: string, lines: string): boolean {
  const file = openExisting(path);
  if (file === undefined) return false;
  try {
    const { size } = fstatSync(file);
    if (size === 0) return false;
    if (!lines) return true;
    // After a crash the last line may be incomplete; without a line break the new one would be appended to it.
    const added = endsLine(file, size) ? lines : `\n${lines}`;
    append(file, size, added);
    rememberOwnChange(path, { added });
    return true;
  } finally {
    closeSync(file);
  }
}

function openExisting(path: string): number | undefined {
  try {
    return openSync(path, constants.O_RDWR | constants.O_APPEND);
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return undefined;
    throw error;
  }
}

function append(file: number, size: number, lines: string): void {
  const bytes = Buffer.from(lines);
  let written = 0;
  try {
    while (written < bytes.length) written += writeSync(file, bytes, written);
    fsyncSync(file);
  } catch (error) {
    // Not truncated when another process has appended lines meanwhile, which would be lost.
    if (fstatSync(file).size === size + written) ftruncateSync(file, size);
    throw error;
  }
}

function endsLine(file: number, size: number): boolean {
  const last = Buffer.alloc(1);
  readSync(file, last, 0, 1, size - 1);
  return last.toString() === '\n';
}
