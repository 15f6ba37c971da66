import { FAILURES, errorOf } from '../../shared/failures';
import { timeAfter } from '../../shared/time-after';
import type { MemoryItem } from '../../shared/types/memory';
import { log } from '../logging/logger';
import { requireVaultPath } from '../vault/current-vault';
import { addItems, changeMemory, deleteMemoryEntryFully, restoreMemory, takeInList } from './memories';
import { readList } from './memory-list';
import { withMemoryStore } from './memory-system';
import { updateIndex } from './search/memory-index';
import type { MemoryDb } from './store/memory-db';
import { withText } from './store/memory-entry-utils';
import { entryToMemoryItem } from './store/memory-item';
import { memoryThread } from './store/memory-thread';

/** Listing and editing for the memory screen. */

/** Refuses a change while the database cannot be opened. */
const withStore = <Result>(work: (db: MemoryDb) => Result | Promise<Result>): Promise<Result> =>
  withMemoryStore((db) => {
    requireVaultPath();
    if (!db) throw errorOf(FAILURES.memoryNotReady);
    return work(db);
  });

/** All memories, newest change first; those of the list while the database cannot be opened. */
export const listMemories = (): Promise<MemoryItem[]> =>
  withMemoryStore((db) => {
    if (db) return memoryThread(db)('listItems');
    const { memories } = readList(requireVaultPath());
    return memories.toSorted((a, b) => b.updatedAt - a.updatedAt);
  });

/** Adds a memory. The id of a deleted one brings that back instead, as it was ("Undo"). */
export async function createMemory(item: MemoryItem): Promise<MemoryItem> {
  const restored = await withStore((db) => restoreMemory(db, item.id));
  if (!restored) await withStore((db) => addItems(db, [item]));
  void updateIndex();
  return restored ? entryToMemoryItem(restored) : item;
}

export async function createMemories(items: MemoryItem[]): Promise<MemoryItem[]> {
  await withStore((db) => addItems(db, items));
  await updateIndex();
  return items;
}

export const updateMemory = (id: string, partial: Partial<MemoryItem>): Promise<MemoryItem | null> =>
  changeItem(id, () => partial);

export const toggleMemory = (id: string): Promise<MemoryItem | null> =>
  changeItem(id, ({ enabled }) => ({ enabled: !enabled }));

/** The memory keeps its state, its score and its counters. */
async function changeItem(
  id: string,
  change: (item: MemoryItem) => Partial<MemoryItem>,
): Promise<MemoryItem | null> {
  const changed = await withStore((db) =>
    changeMemory(db, id, (entry) => {
      const item = entryToMemoryItem(entry);
      const { content, category, enabled, metadata = null } = { ...item, ...change(item) };
      const updated_at = timeAfter(Math.max(entry.updated_at, entry.content_updated_at));
      return { ...withText(entry, content, updated_at), category, enabled, metadata, updated_at };
    }),
  );
  void updateIndex();
  return changed && entryToMemoryItem(changed);
}

export const deleteMemory = (id: string): Promise<void> => withStore((db) => deleteMemoryEntryFully(db, id));

/** Takes over the list, and returns how many memories it has. */
export async function migrateList(): Promise<number> {
  const migrated = await withMemoryStore((db) => (db ? takeInList(db, requireVaultPath()) : 0));
  await updateIndex();
  log.scope('memory').info(`migrated ${migrated} entries from store.json`);
  return migrated;
}
