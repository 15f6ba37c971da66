import type { MemoryEntry } from '../../shared/types/memory';
import { bringTextBack, withdrawText } from './consolidation/extract-buffer';
import { refreshOverviewsSoon } from './notes/overview-files';
import { deleteMemoryEntryRow, getMemoryEntry, insertMemoryEntry, type MemoryDb } from './store/memory-db';
import { computeContentHash, estimateTokenCount, normalizeMemoryState } from './store/memory-entry-utils';

/** Changes of the rows, of which the extraction and the files about all memories have to know. */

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
  const isSwitchedOff = before?.enabled && !entry.enabled;
  if (before && (isSwitchedOff || before.content !== entry.content)) withdrawText(before.content);
  if (entry.enabled) bringTextBack(entry.content);
  refreshOverviewsSoon(db);
  return entry;
}

export function deleteRow(db: MemoryDb, { id, content }: MemoryEntry): void {
  deleteMemoryEntryRow(db, id);
  withdrawText(content);
  refreshOverviewsSoon(db);
}
