import type { MemoryEntry } from '../../shared/types/memory';
import { bringTextBack, withdrawText } from './consolidation/extract-buffer';
import { refreshOverviewsSoon } from './notes/overview-files';
import { deleteMemoryEntryRow, getMemoryEntry, insertMemoryEntry, type MemoryDb } from './store/memory-db';
import { computeContentHash, estimateTokenCount, normalizeMemoryState } from './store/memory-entry-utils';

/** Completes what follows from the text. */
export const complete = (entry: MemoryEntry): MemoryEntry => ({
  ...entry,
  content_hash: computeContentHash(entry.content),
  token_count: estimateTokenCount(entry.content),
  state: normalizeMemoryState(entry.state),
});

export function writeRow(db: MemoryDb, given: MemoryEntry): MemoryEntry {
  const entry = complete(given);
  const before = getMemoryEntry(db, entry.id);
  insertMemoryEntry(db, entry);
  followChange(db, before, entry);
  return entry;
}

export function deleteRow(db: MemoryDb, entry: MemoryEntry): void {
  deleteMemoryEntryRow(db, entry.id);
  followChange(db, entry, null);
}

/** Once a memory has changed: the extraction must not bring its former text back, and the files about all memories follow. */
export function followChange(db: MemoryDb, before: MemoryEntry | null, after: MemoryEntry | null): void {
  const isWithdrawn = before?.content !== after?.content || (before?.enabled && !after?.enabled);
  if (before && isWithdrawn) withdrawText(before.content);
  if (after?.enabled) bringTextBack(after.content);
  refreshOverviewsSoon(db);
}
