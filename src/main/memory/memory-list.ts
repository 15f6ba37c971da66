import { replaceById } from '../../shared/replace-by-id';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { numberOr } from '../../shared/values';
import { log } from '../logging/logger';
import { loadStore, saveStore, type MemoryStore } from './legacy-store';
import { getMemoryDb, getMemoryEntry, type MemoryDb } from './memory-db';
import { deleteMemoryEntryFully } from './memory-entries';
import { updateIndex } from './memory-index';
import { memoryReady, onceMemoryReady } from './memory-system';
import { memoryThread } from './memory-thread';
import { entryToMemoryItem, memoryItemToEntry } from './migration';
import { save, storeDuplicates, storeItems } from './store-items';

/**
 * Listing and editing for the memory screen. Memories that were added there are kept in a JSON list and copied to the
 * database; those of the agent exist only in the database.
 */

const logger = log.scope('memory');

/** All memories, newest change first. */
export async function listMemories(): Promise<MemoryItem[]> {
  await memoryReady();
  const { memories } = loadStore();
  const listed = new Set(memories.map(({ id }) => id));
  const stored = await listStored();
  return [...memories, ...stored.filter(({ id }) => !listed.has(id))].toSorted(
    (a, b) => numberOr(b.updatedAt, 0) - numberOr(a.updatedAt, 0), // lists of older versions may lack the field
  );
}

async function listStored(): Promise<MemoryItem[]> {
  const db = getMemoryDb();
  try {
    return db ? await memoryThread(db)('listItems') : [];
  } catch (error) {
    logger.warn('The stored memories could not be listed:', error);
    return [];
  }
}

export function createMemory(item: MemoryItem): MemoryItem {
  const store = loadStore();
  changeList(store, [...store.memories, item], (db) => save(db, memoryItemToEntry(item)));
  return item;
}

export async function createMemories(items: MemoryItem[]): Promise<MemoryItem[]> {
  const store = loadStore();
  saveStore({ ...store, memories: [...store.memories, ...items] });
  await memoryReady();
  await storeItems(items);
  await updateIndex();
  return items;
}

export const updateMemory = (id: string, partial: Partial<MemoryItem>): Promise<MemoryItem | null> =>
  changeMemory(id, () => partial);

export const toggleMemory = (id: string): Promise<MemoryItem | null> =>
  changeMemory(id, ({ enabled }) => ({ enabled: !enabled }));

async function changeMemory(
  id: string,
  change: (item: MemoryItem) => Partial<MemoryItem>,
): Promise<MemoryItem | null> {
  const store = loadStore();
  const item = store.memories.find((stored) => stored.id === id);
  if (!item) return changeStoredOnly(id, change);
  const changed = { ...item, ...change(item), id, updatedAt: Date.now() };
  changeList(store, replaceById(store.memories, changed), (db) => {
    save(db, memoryItemToEntry(changed));
    storeDuplicates(db, item.content);
  });
  return changed;
}

/** Edits a memory that exists only in the database. It keeps its state and score. */
async function changeStoredOnly(
  id: string,
  change: (item: MemoryItem) => Partial<MemoryItem>,
): Promise<MemoryItem | null> {
  await memoryReady();
  const db = getMemoryDb();
  const entry = db && getMemoryEntry(db, id);
  if (!entry) return null;
  const {
    content = entry.content,
    category = entry.category,
    enabled = entry.enabled,
  } = change(entryToMemoryItem(entry));
  const changed: MemoryEntry = { ...entry, content, category, enabled, updated_at: Date.now() };
  if (content !== entry.content) {
    // These fields belong to the old text.
    Object.assign(changed, { content_hash: null, summary: null, conflict_with: null, file_path: null });
  }
  save(db, changed);
  storeDuplicates(db, entry.content);
  return entryToMemoryItem(changed);
}

export function deleteMemory(id: string): void {
  const store = loadStore();
  const memories = store.memories.filter((stored) => stored.id !== id);
  const deleteStored = (db: MemoryDb) => {
    const content = getMemoryEntry(db, id)?.content;
    deleteMemoryEntryFully(db, id);
    if (content !== undefined) storeDuplicates(db, content);
  };
  const keepForLater = () => {
    const { deletedIds = [], ...rest } = loadStore();
    saveStore({ ...rest, deletedIds: [...deletedIds, id] });
  };
  if (memories.length === store.memories.length) onceMemoryReady(deleteStored, keepForLater);
  else changeList(store, memories, deleteStored, keepForLater);
}

/** Copies the JSON list to the database, except items that are newer there. Returns the number of items. */
export async function migrateList(): Promise<number> {
  const { memories } = loadStore();
  const migrated = await storeItems(memories);
  await updateIndex();
  logger.info(`migrated ${migrated} entries from store.json`);
  return migrated;
}

/**
 * Changes the JSON list and then the database. When the database fails, for example on a full disk, the list is restored
 * and the error reaches the screen.
 */
function changeList(
  before: MemoryStore,
  memories: MemoryItem[],
  changeStore: (db: MemoryDb) => void,
  handleMissing?: () => void,
): void {
  saveStore({ ...before, memories });
  try {
    onceMemoryReady(changeStore, handleMissing);
  } catch (error) {
    saveStore(before);
    throw error;
  }
}
