import { createPacer } from '../../../platform/threads';
import { writeNoteOrLater } from '../memories';
import { getMemoryEntry, type MemoryDb } from '../store/memory-db';
import { memoryThread } from '../store/memory-thread';

/** Writes the notes of all memories without blocking the windows. Each row is read just before, in case it changed. */
export async function exportDbToFiles(
  db: MemoryDb,
  vaultPath: string,
  memoryDirName: string,
  signal?: AbortSignal,
): Promise<number> {
  const entries = await memoryThread(db)('listEntryIds');
  const giveWay = createPacer();
  for (const { id } of entries) {
    signal?.throwIfAborted();
    const entry = getMemoryEntry(db, id);
    if (entry) writeNoteOrLater(db, entry, { vaultPath, memoryDirName });
    await giveWay();
  }
  await memoryThread(db)('writeAggregates', memoryDirName, false);
  return entries.length;
}
