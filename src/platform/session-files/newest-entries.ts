import { open } from 'node:fs/promises';

import { toEntry, type SessionEntry } from './entries';
import { lineRanges, parseLine } from './lines';

/**
 * Reads the entries in the last `length` bytes of a session file, from the first whole line on. Undefined when an entry
 * there has no id: it only gets a stable one when the whole session is loaded.
 */
export async function readNewestEntries(path: string, length: number): Promise<SessionEntry[] | undefined> {
  const bytes = await readEnd(path, length);
  const entries: SessionEntry[] = [];
  const lines = bytes.subarray(bytes.indexOf('\n') + 1);
  const texts = [...lineRanges(lines)].map((range) => lines.toString('utf8', ...range));
  for (const text of new Set(texts)) {
    // a merge can write the same line twice
    const line = parseLine(text);
    if (!line) continue;
    if (typeof line.id !== 'string') return undefined;
    const { id } = line;
    const entry = toEntry(line, () => id);
    if (entry) entries.push(entry);
  }
  return entries;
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
