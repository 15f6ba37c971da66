import { replaceById } from '../../shared/replace-by-id';
import type { MemoryItem } from '../../shared/types/memory';
import { numberOr } from '../../shared/values';
import { log } from '../logging/logger';
import {
  addItems,
  changeMemory as changeStored,
  deleteMemoryEntryFully,
  restoreMemory,
  takeInList,
  withText,
} from './memories';
import { loadStore, saveStore } from './memory-list';
import { memoryReady } from './memory-system';
import { updateIndex } from './search/memory-index';
import { getMemoryDb, getMemoryEntriesByIds, type MemoryDb } from './store/memory-db';
import { entryToMemoryItem } from './store/memory-item';
import { memoryThread } from './store/memory-thread';

/**
 * Listing and editing for the memory screen. While the database cannot be opened, the list takes the changes, and the
 * database reads them in as soon as it can.
 */

const logger = log.scope('memory');

async function openStore(): Promise<MemoryDb | null> {
  await memoryReady();
  return getMemoryDb();
}

/** All memories, newest change first. */
export async function listMemories(): Promise<MemoryItem[]> {
  const db = await openStore();
  const stored = db ? await listStored(db) : [];
  const ids = new Set(stored.map(({ id }) => id));
  const missing = loadStore().memories.filter(({ id }) => !ids.has(id)); // damaged, or the database cannot be read
  return [...stored, ...missing].toSorted((a, b) => numberOr(b.updatedAt, 0) - numberOr(a.updatedAt, 0));
}

async function listStored(db: MemoryDb): Promise<MemoryItem[]> {
  try {
    await takeInList(db);
    return await memoryThread(db)('listItems');
  } catch (error) {
    logger.warn('The stored memories could not be listed:', error);
    return [];
  }
}

/** Adds a memory. The id of a deleted one brings that back instead, as it was ("Undo"). */
export async function createMemory(item: MemoryItem): Promise<MemoryItem> {
  const db = await openStore();
  const restored = db && (await restoreMemory(db, item.id));
  if (!restored) await create([item]);
  void updateIndex();
  return restored ? entryToMemoryItem(restored) : item;
}

export async function createMemories(items: MemoryItem[]): Promise<MemoryItem[]> {
  await create(items);
  await updateIndex();
  return items;
}

async function create(items: MemoryItem[]): Promise<void> {
  const db = await openStore();
  if (db) return addItems(db, items);
  const { deletedIds = [], ...store } = loadStore();
  const ids = items.map(({ id }) => id);
  saveStore({
    ...store,
    memories: [...store.memories, ...items],
    deletedIds: deletedIds.filter((id) => !ids.includes(id)),
  });
}

export const updateMemory = (id: string, partial: Partial<MemoryItem>): Promise<MemoryItem | null> =>
  changeMemory(id, () => partial);

export const toggleMemory = (id: string): Promise<MemoryItem | null> =>
  changeMemory(id, ({ enabled }) => ({ enabled: !enabled }));

/** The memory keeps its state, its score and its counters. */
async function changeMemory(
  id: string,
  change: (item: MemoryItem) => Partial<MemoryItem>,
): Promise<MemoryItem | null> {
  const db = await openStore();
  if (!db) return changeItem(id, change);
  const changed = await changeStored(db, id, (entry) => {
    const item = entryToMemoryItem(entry);
    const { content, category, enabled, metadata } = { ...item, ...change(item) };
    return {
      ...withText(entry, content),
      category,
      enabled,
      metadata: metadata ?? null,
      updated_at: Date.now(),
    };
  });
  void updateIndex();
  return changed && entryToMemoryItem(changed);
}

function changeItem(id: string, change: (item: MemoryItem) => Partial<MemoryItem>): MemoryItem | null {
  const store = loadStore();
  const item = store.memories.find((stored) => stored.id === id);
  if (!item) return null;
  const changed = { ...item, ...change(item), id, updatedAt: Date.now() };
  saveStore({ ...store, memories: replaceById(store.memories, changed) });
  return changed;
}

export async function deleteMemory(id: string): Promise<void> {
  const db = await openStore();
  if (db) return deleteMemoryEntryFully(db, id);
  const { deletedIds = [], memories, ...store } = loadStore();
  const others = memories.filter((stored) => stored.id !== id);
  saveStore({ ...store, memories: others, deletedIds: [...deletedIds, id] });
}

/** Reads in the list, and returns how many of its memories are stored. */
export async function migrateList(): Promise<number> {
  const db = await openStore();
  if (!db) return 0;
  await takeInList(db);
  const ids = loadStore().memories.map(({ id }) => id);
  const migrated = getMemoryEntriesByIds(db, ids).size;
  await updateIndex();
  logger.info(`migrated ${migrated} entries from store.json`);
  return migrated;
}
