import type { MemoryEntry } from '../../shared/types/memory';
import { waitAtMost } from '../../shared/wait-at-most';
import { log } from '../logging/logger';
import { refreshAggregatesSoon } from './aggregate-notes';
import {
  deleteMemoryEntryRow,
  findEntryByContentHash,
  getMemoryEntry,
  insertMemoryEntry,
  type MemoryDb,
} from './memory-db';
import { computeContentHash, estimateTokenCount, normalizeMemoryState } from './memory-entry-utils';
import { watchNotes } from './memory-filesync';
import { decideDedup, findDuplicate, type Dedup } from './memory-governance';
import { indexEntry } from './memory-index';
import { deleteEntryFile, getMemoryFsContext, writeEntryFile } from './memory-notes';
import { withdrawText } from './withdrawn-texts';

export interface SavedMemory {
  /** The stored memory; after a "skip" the existing one. */
  entry: MemoryEntry;
  embedded: boolean;
  dedup: Dedup;
}

/** A chat in which a memory is saved waits no longer for its embedding, which then goes on in the background. */
const EMBED_WAIT_MS = 3000;

const logger = log.scope('memory');

/** Saves and embeds a memory. Fails only when the database row cannot be written. */
export async function upsertMemoryEntry(
  db: MemoryDb,
  entry: MemoryEntry,
  embeddingModelId: string | null,
): Promise<SavedMemory> {
  const saved = storeEntry(db, entry);
  const embedded = saved.dedup === 'skip' || (await embedEntry(db, saved.entry, embeddingModelId));
  return { ...saved, embedded };
}

/** Writes the row and the note. Must stay synchronous, or saving the same text twice at once would create duplicates. */
export function storeEntry(db: MemoryDb, entry: MemoryEntry): Pick<SavedMemory, 'entry' | 'dedup'> {
  entry.content_hash ||= computeContentHash(entry.content);
  entry.token_count = estimateTokenCount(entry.content);
  entry.state = normalizeMemoryState(entry.state);

  const duplicate = findDuplicate(db, entry);
  if (duplicate && decideDedup(duplicate, entry) === 'skip' && isStoredAsGiven(db, entry)) {
    return { entry: duplicate, dedup: 'skip' };
  }
  if (duplicate) {
    entry.recall_count = Math.max(entry.recall_count, duplicate.recall_count);
    entry.last_recalled_at ??= duplicate.last_recalled_at;
  }
  const before = getMemoryEntry(db, entry.id);
  insertMemoryEntry(db, entry);
  if (before && before.content !== entry.content) withdrawText(before.content);
  writeNote(entry);
  watchNotes(db);
  refreshAggregatesSoon(db);
  return { entry, dedup: duplicate ? 'merge' : 'insert' };
}

/** Returns whether the memory was embedded. After a failure this is repeated later in the background. */
export async function embedEntry(
  db: MemoryDb,
  entry: MemoryEntry,
  embeddingModelId: string | null,
): Promise<boolean> {
  if (!embeddingModelId) return false;
  try {
    const indexing = indexEntry(db, entry, embeddingModelId);
    return await waitAtMost({ limitMs: EMBED_WAIT_MS }, indexing, 'The embedding');
  } catch (error) {
    logger.warn(`embed 失败，降级仅写 entries: ${entry.id}`, error);
    return false;
  }
}

/**
 * Saves a statement of the agent or the consolidation. Never overwrites a memory that the person has corrected, and never
 * enables one that they have disabled.
 */
export async function saveStatement(
  db: MemoryDb,
  entry: MemoryEntry,
  embeddingModelId: string | null,
): Promise<SavedMemory> {
  const known = findEntryByContentHash(db, computeContentHash(entry.content));
  if (known) return { entry: known, embedded: true, dedup: 'skip' };
  return upsertMemoryEntry(db, { ...entry, id: findFreeId(db, entry.id) }, embeddingModelId);
}

/** The id is derived from the text, but may belong to a memory that was edited since. */
function findFreeId(db: MemoryDb, wanted: string): string {
  let id = wanted;
  for (let number = 2; getMemoryEntry(db, id); number++) id = `${wanted}-${number}`;
  return id;
}

/**
 * Whether a duplicate may be skipped. Not when the memory's own row has another text or state, because that change would
 * be lost.
 */
function isStoredAsGiven(db: MemoryDb, { id, content, enabled }: MemoryEntry): boolean {
  const own = getMemoryEntry(db, id);
  return !own || (own.content === content && own.enabled === enabled);
}

export function deleteMemoryEntryFully(db: MemoryDb, id: string): void {
  const entry = getMemoryEntry(db, id);
  deleteMemoryEntryRow(db, id);
  if (!entry) return;
  withdrawText(entry.content);
  const place = getMemoryFsContext();
  if (!place) return;
  if (!deleteEntryFile(place.vaultPath, place.memoryDirName, entry)) {
    logger.warn(`记忆 .md 删除失败: ${id}`);
  }
  refreshAggregatesSoon(db);
}

/** A failed note is only logged, because the database row is the record. */
function writeNote(entry: MemoryEntry): void {
  const place = getMemoryFsContext();
  try {
    if (place) writeEntryFile(place.vaultPath, place.memoryDirName, entry);
  } catch (error) {
    logger.warn(`记忆 .md 写入失败（DB 已写）: ${entry.id}`, error);
  }
}
