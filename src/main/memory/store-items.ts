import { createPacer } from '../../platform/threads';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { log } from '../logging/logger';
import { loadStore, saveStore } from './legacy-store';
import { getMemoryDb, getMemoryEntry, type MemoryDb } from './memory-db';
import { deleteMemoryEntryFully, embedEntry, storeEntry } from './memory-entries';
import { getActiveEmbeddingModelId, getMemorySystemConfig } from './memory-settings';
import { memoryThread } from './memory-thread';
import { memoryItemToEntry } from './migration';

/** Throws when the memory cannot be written. The embedding runs in the background. */
export function save(db: MemoryDb, entry: MemoryEntry): void {
  const { dedup } = storeEntry(db, entry);
  const model = getActiveEmbeddingModelId(getMemorySystemConfig());
  if (dedup !== 'skip') void embedEntry(db, entry, model);
}

/**
 * Stores the items that are newer than their row, and returns how many are stored now. The caller has them embedded, all
 * together, because that stops at the first time-out of a stalled endpoint.
 */
export async function storeItems(items: readonly MemoryItem[]): Promise<number> {
  const giveWay = createPacer();
  let stored = 0;
  for (const item of items) {
    const db = getMemoryDb();
    if (!db) break;
    try {
      const known = getMemoryEntry(db, item.id);
      const isNewer = known !== null && known.updated_at >= item.updatedAt;
      if (!isNewer) storeEntry(db, memoryItemToEntry(item));
      stored += 1;
    } catch (error) {
      log.scope('memory').warn(`sync to vector db failed (id=${item.id})`, error);
    }
    await giveWay();
  }
  return stored;
}

/**
 * Stores the items that were added or edited while the database could not be opened: they are newer than all its rows.
 * The list of an older version, of which the database has nothing yet, is left to the person.
 */
export async function storeMissedItems(db: MemoryDb): Promise<void> {
  const newest = await memoryThread(db)('findNewestChange');
  if (newest !== null) await storeItems(loadStore().memories.filter(({ updatedAt }) => updatedAt > newest));
}

/** Deletes what a person has deleted while the database could not be opened. */
export function deleteMissedItems(db: MemoryDb): void {
  const { deletedIds = [], ...store } = loadStore();
  if (deletedIds.length === 0) return;
  for (const id of deletedIds) deleteMemoryEntryFully(db, id);
  saveStore(store);
}

/**
 * An item with the same text as a stored memory has no row of its own. It needs one as soon as that memory is deleted or
 * says something else, or it would be listed but never recalled.
 */
export function storeDuplicates(db: MemoryDb, content: string): void {
  for (const item of loadStore().memories) {
    if (item.content === content && !getMemoryEntry(db, item.id)) save(db, memoryItemToEntry(item));
  }
}
