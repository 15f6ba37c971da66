import { createPacer } from '../../../platform/threads';
import { log } from '../../logging/logger';
import { getMemoryEntry, type MemoryDb } from '../store/memory-db';
import { memoryThread } from '../store/memory-thread';
import { writeEntryFile } from './memory-notes';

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
    try {
      const entry = getMemoryEntry(db, id);
      if (entry) writeEntryFile(vaultPath, memoryDirName, entry);
    } catch (error) {
      log.scope('memory').warn(`记忆 .md 写入失败（DB 已写）: ${id}`, error);
    }
    await giveWay();
  }
  await memoryThread(db)('writeAggregates', memoryDirName, false);
  return entries.length;
}
