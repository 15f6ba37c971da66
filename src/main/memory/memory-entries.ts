import type { MemoryEntry } from '../../shared/types/memory';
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
import { decideDedup, findDuplicate, type Dedup } from './memory-governance';
import { indexEntry } from './memory-index';
import { deleteEntryFile, getMemoryFsContext, writeEntryFile } from './memory-notes';

export interface SavedMemory {
  /** The one that is stored now; after a "skip" the one that was there. */
  entry: MemoryEntry;
  embedded: boolean;
  dedup: Dedup;
}

const logger = log.scope('memory');

/** Saves a memory and its note, then embeds it. Fails only when the row cannot be written. */
export async function upsertMemoryEntry(
  db: MemoryDb,
  entry: MemoryEntry,
  embeddingModelId: string | null,
): Promise<SavedMemory> {
  const saved = storeEntry(db, entry);
  const embedded = saved.dedup === 'skip' || (await embedEntry(db, saved.entry, embeddingModelId));
  return { ...saved, embedded };
}

/** Writes row and note without waiting: two equal memories that are saved at the same moment would both be new. */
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
  insertMemoryEntry(db, entry);
  writeNote(entry);
  refreshAggregatesSoon(db);
  return { entry, dedup: duplicate ? 'merge' : 'insert' };
}

/** Returns whether the memory can be found now. One whose endpoint has failed is embedded later. */
export async function embedEntry(
  db: MemoryDb,
  entry: MemoryEntry,
  embeddingModelId: string | null,
): Promise<boolean> {
  if (!embeddingModelId) return false;
  try {
    return await indexEntry(db, entry, embeddingModelId);
  } catch (error) {
    logger.warn(`embed 失败，降级仅写 entries: ${entry.id}`, error);
    return false;
  }
}

/**
 * Saves what the agent or the consolidation found out. The person has the last word: a memory that they corrected keeps
 * its new text, and one that they switched off stays off.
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

/** The id comes from the text, but the memory that has it may say something else by now. */
function findFreeId(db: MemoryDb, wanted: string): string {
  let id = wanted;
  for (let number = 2; getMemoryEntry(db, id); number++) id = `${wanted}-${number}`;
  return id;
}

/**
 * When another memory says the same, nothing needs to be written, unless this one has a row that says something else: a
 * correction would be lost.
 */
function isStoredAsGiven(db: MemoryDb, { id, content, enabled }: MemoryEntry): boolean {
  const own = getMemoryEntry(db, id);
  return !own || (own.content === content && own.enabled === enabled);
}

export function deleteMemoryEntryFully(db: MemoryDb, id: string): void {
  const entry = getMemoryEntry(db, id);
  deleteMemoryEntryRow(db, id);
  const place = getMemoryFsContext();
  if (!place || !entry) return;
  if (!deleteEntryFile(place.vaultPath, place.memoryDirName, entry)) {
    logger.warn(`记忆 .md 删除失败: ${id}`);
  }
  refreshAggregatesSoon(db);
}

/** The row is the record: a note that cannot be written does not fail the saving. */
function writeNote(entry: MemoryEntry): void {
  const place = getMemoryFsContext();
  try {
    if (place) writeEntryFile(place.vaultPath, place.memoryDirName, entry);
  } catch (error) {
    logger.warn(`记忆 .md 写入失败（DB 已写）: ${entry.id}`, error);
  }
}
