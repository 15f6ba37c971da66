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

/**
 * Adds whole lines to the end of a file; they are on disk when this returns. When that fails, the file is as it was.
 * Answers false when there is no such file, or one that holds nothing.
 */
export function appendDurably(path: string, lines: string): boolean {
  const file = openExisting(path);
  if (file === undefined) return false;
  try {
    const { size } = fstatSync(file);
    if (size === 0) return false;
    if (lines) append(file, size, lines);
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
  // A line that a crash cut short must not swallow the next one.
  const bytes = Buffer.from(endsLine(file, size) ? lines : `\n${lines}`);
  let written = 0;
  try {
    while (written < bytes.length) written += writeSync(file, bytes, written);
    fsyncSync(file);
  } catch (error) {
    // Lines that another program added meanwhile stay.
    if (fstatSync(file).size === size + written) ftruncateSync(file, size);
    throw error;
  }
}

function endsLine(file: number, size: number): boolean {
  const last = Buffer.alloc(1);
  readSync(file, last, 0, 1, size - 1);
  return last.toString() === '\n';
}
