import { open } from 'node:fs/promises';

import type { SessionEntry } from './entries';
import { lineRanges } from './lines';
import { SessionContent } from './session-content';

/**
 * Reads the entries in the last `length` bytes of a session file, from the first whole line on. Undefined when one has no id:
 * it only gets a stable one when the whole session is read.
 */
export async function readNewestEntries(
  path: string,
  length: number,
): Promise<readonly SessionEntry[] | undefined> {
  const bytes = await readEnd(path, length);
  const content = new SessionContent();
  const lines = bytes.subarray(bytes.indexOf('\n') + 1);
  for (const [start, end] of lineRanges(lines)) content.addLine(lines.toString('utf8', start, end), end + 1);
  return content.lines.every(({ id }) => typeof id === 'string') ? content.entries : undefined;
}

async function readEnd(path: string, length: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const { buffer, bytesRead } = await file.read(
      Buffer.alloc(length),
      0,
      length,
      Math.max(0, size - length),
    );
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
