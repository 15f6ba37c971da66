import { closeSync, fstatSync, openSync, readFileSync, readSync } from 'node:fs';

const LAST_LINE_BYTES = 16 * 1024;

/**
 * Whether a session has all lines of a copy, told without parsing by the last one: lines are only ever added, and those
 * that are missing of a copy are added at once. False when that cannot be told. Synchronous, because promises would take
 * several times as long for hundreds of small files.
 */
export function hasLastLineOf(path: string, copy: string): boolean {
  const end = readEnd(copy);
  const isComplete = end.subarray(-2).toString() === '}\n';
  return isComplete && readFileSync(path).includes(end.subarray(end.lastIndexOf('\n', -2) + 1));
}

function readEnd(path: string): Buffer {
  const file = openSync(path, 'r');
  try {
    const start = Math.max(0, fstatSync(file).size - LAST_LINE_BYTES);
    const bytes = Buffer.alloc(LAST_LINE_BYTES);
    return bytes.subarray(0, readSync(file, bytes, 0, LAST_LINE_BYTES, start));
  } finally {
    closeSync(file);
  }
}
