import { randomUUID } from 'node:crypto';

import { replaceById } from '../../shared/replace-by-id';
import { timeAfter } from '../../shared/time-after';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { numberOr } from '../../shared/values';
import { log } from '../logging/logger';
import {
  addItems,
  changeMemory as changeStored,
  deleteMemoryEntryFully,
  restoreMemory,
  takeInList,
} from './memories';
import { deletionsOf, loadStore, passOnDeletion, saveStore, withDeleted } from './memory-list';
import { withMemoryStore } from './memory-system';
import { updateIndex } from './search/memory-index';
import { getMemoryEntriesByIds } from './store/memory-db';
import { withText } from './store/memory-entry-utils';
import { entryToMemoryItem, isEmptied, memoryItemToEntry, withChanges } from './store/memory-item';
import { memoryThread } from './store/memory-thread';

/**
 * Listing and editing for the memory screen. While the database cannot be opened, the list takes the changes, and the
 * database reads them in as soon as it can.
 */

const logger = log.scope('memory');

/** All memories, newest change first. */
export async function listMemories(): Promise<MemoryItem[]> {
  const stored = await listStored();
  const ids = new Set(stored.map(({ id }) => id));
  // Damaged ones, or all when the database cannot be read.
  const missing = loadStore().memories.filter((item) => !ids.has(item.id) && !isEmptied(item));
  return [...stored, ...missing].toSorted((a, b) => numberOr(b.updatedAt, 0) - numberOr(a.updatedAt, 0));
}

async function listStored(): Promise<MemoryItem[]> {
  try {
    return await withMemoryStore(async (db) => {
      if (!db) return [];
      await takeInList(db);
      return memoryThread(db)('listItems');
    });
  } catch (error) {
    logger.warn('The stored memories could not be listed:', error);
    return [];
  }
}

/** Adds a memory. The id of a deleted one brings that back instead, as it was but with another id ("Undo"). */
export async function createMemory(item: MemoryItem): Promise<MemoryItem> {
  const restored = await withMemoryStore((db) => db && restoreMemory(db, item.id));
  const [created = item] = restored ? [entryToMemoryItem(restored)] : await create([item]);
  void updateIndex();
  return created;
}

export async function createMemories(items: MemoryItem[]): Promise<MemoryItem[]> {
  const created = await create(items);
  await updateIndex();
  return created;
}

/** The id of a deleted memory is never used again, or the next start would delete the new one. */
const create = (items: MemoryItem[]): Promise<MemoryItem[]> =>
  withMemoryStore(async (db) => {
    const deletions = deletionsOf(loadStore());
    const created = items.map((item) => (deletions.has(item.id) ? { ...item, id: randomUUID() } : item));
    if (db) await addItems(db, created);
    else saveStore({ ...loadStore(), memories: [...loadStore().memories, ...created] });
    return created;
  });

export const updateMemory = (id: string, partial: Partial<MemoryItem>): Promise<MemoryItem | null> =>
  changeMemory(id, () => partial);

export const toggleMemory = (id: string): Promise<MemoryItem | null> =>
  changeMemory(id, ({ enabled }) => ({ enabled: !enabled }));

/** The memory keeps its state, its score and its counters. */
async function changeMemory(
  id: string,
  change: (item: MemoryItem) => Partial<MemoryItem>,
): Promise<MemoryItem | null> {
  const changeEntry = (entry: MemoryEntry): MemoryEntry => {
    const item = entryToMemoryItem(entry);
    const { content, category, enabled, metadata } = { ...item, ...change(item) };
    const updated_at = timeAfter(Math.max(entry.updated_at, entry.content_updated_at));
    const changed = withText(entry, content, updated_at);
    return { ...changed, category, enabled, metadata: metadata ?? null, updated_at };
  };
  const changed = await withMemoryStore(async (db) => {
    if (!db) return changeItem(id, changeEntry);
    const entry = await changeStored(db, id, changeEntry);
    return entry && entryToMemoryItem(entry);
  });
  void updateIndex();
  return changed;
}

function changeItem(id: string, change: (entry: MemoryEntry) => MemoryEntry): MemoryItem | null {
  const store = loadStore();
  const item = store.memories.find((stored) => stored.id === id);
  if (!item) return null;
  const changed = withChanges(item, change(memoryItemToEntry(item)));
  saveStore({ ...store, memories: replaceById(store.memories, changed) });
  return changed;
}

export const deleteMemory = (id: string): Promise<void> =>
  withMemoryStore((db) => (db ? deleteMemoryEntryFully(db, id) : deleteItem(id)));

function deleteItem(id: string): void {
  const store = loadStore();
  const item = store.memories.find((stored) => stored.id === id);
  const deletedAt = timeAfter(item ? memoryItemToEntry(item).content_updated_at : 0);
  saveStore(withDeleted(store, new Map([[id, deletedAt]])));
  passOnDeletion(id, deletedAt);
}

/** Reads in the list, and returns how many of its memories are stored. */
export async function migrateList(): Promise<number> {
  const migrated = await withMemoryStore(async (db) => {
    if (!db) return 0;
    await takeInList(db);
    const ids = loadStore().memories.map(({ id }) => id);
    return getMemoryEntriesByIds(db, ids).size;
  });
  await updateIndex();
  logger.info(`migrated ${migrated} entries from store.json`);
  return migrated;
}
