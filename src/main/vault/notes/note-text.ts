import { closeSync, openSync, readFileSync, readSync } from 'node:fs';

import { withPlainFile } from '../../../platform/files';

/** A huge file, such as a log that ends in ".md", would exhaust the memory: only its beginning is evaluated. */
const MAX_SIZE = 10_000_000;
const SIZE_OF_BEGINNING = 1_000_000;

/** The text of a note for its title, tags and figures. */
export const readNoteText = (path: string): Promise<string> =>
  withPlainFile(path, async (file) => {
    if ((await file.stat()).size <= MAX_SIZE) return file.readFile('utf8');
    const { buffer, bytesRead } = await file.read(Buffer.alloc(SIZE_OF_BEGINNING));
    return buffer.toString('utf8', 0, bytesRead);
  });

/** The synchronous form, which is faster in a worker thread. */
export function readNoteTextSync(path: string, size: number): string {
  if (size <= MAX_SIZE) return readFileSync(path, 'utf8');
  const file = openSync(path, 'r');
  try {
    const beginning = Buffer.alloc(SIZE_OF_BEGINNING);
    return beginning.toString('utf8', 0, readSync(file, beginning));
  } finally {
    closeSync(file);
  }
}
