import { open } from 'node:fs/promises';

import { toEntry, type SessionEntry } from './entries';
import { lineRanges, parseLine } from './lines';

/**
 * Reads the entries in the last `length` bytes of a session file, from the first whole line on. Undefined when that takes the
 * whole session: for an entry without an id, which only gets a stable one there, and for what several computers have
 * written, which has another order there.
 */
export async function readNewestEntries(path: string, length: number): Promise<SessionEntry[] | undefined> {
  const bytes = await readEnd(path, length);
  const entries: SessionEntry[] = [];
  const lines = bytes.subarray(bytes.indexOf('\n') + 1);
  for (const [start, end] of lineRanges(lines)) {
    const line = parseLine(lines.toString('utf8', start, end));
    if (!line) continue;
    if (typeof line.id !== 'string') return undefined;
    const { id } = line;
    const entry = toEntry(line, () => id);
    if (!entry) continue;
    const before = entries.at(-1);
    const isBranch = before && typeof entry.parentId === 'string' && entry.parentId !== before.id;
    if (isBranch || entry.joinedIds) return undefined;
    entries.push(entry);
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
