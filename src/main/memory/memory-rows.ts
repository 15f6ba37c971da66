import type { MemoryEntry } from '../../shared/types/memory';
import { refreshOverviewsSoon } from './notes/overview-files';
import { deleteMemoryEntryRow, insertMemoryEntry, type MemoryDb } from './store/memory-db';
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
  insertMemoryEntry(db, entry);
  refreshOverviewsSoon(db);
  return entry;
}

export function deleteRow(db: MemoryDb, entry: MemoryEntry): void {
  deleteMemoryEntryRow(db, entry.id);
  refreshOverviewsSoon(db);
}
