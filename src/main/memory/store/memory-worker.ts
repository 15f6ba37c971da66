import { parentPort, workerData } from 'node:worker_threads';

import { answerRequests } from '../../../platform/threads';
import { estimateTokens } from '../../../shared/tokens';
import type { MemoryEntry, MemoryItem } from '../../../shared/types/memory';
import type { MemorySystemConfig } from '../../../shared/types/settings';
import { type Governed, runGovernance } from '../consolidation/memory-governance';
import { type RenderedList, renderList } from '../memory-list';
import { findChangedNotes, type NoteChanges } from '../notes/compare-notes';
import { aggregate } from '../notes/memory-files';
import { getMemoryDir, toNotePath, writeAggregateFiles } from '../notes/memory-notes';
import { searchStore, type FoundMemories, type SearchRequest } from '../search/search-store';
import { toDims } from './dims-migration';
import {
  closeMemoryDb,
  consumeMemoryRebuildFlag,
  ensureMemoryDb,
  getMemoryEntry,
  getMemorySummaries,
  listMemoryEntries,
  listShownEntries,
  isIndexedBy,
  markIndexedBy,
  NEWEST_TEXT,
  readMark,
  type MemoryDb,
  type RemEntry,
} from './memory-db';
import { groupByCategory } from './memory-entry-utils';
import { entryToListItem, entryToMemoryItem } from './memory-item';
import { createVectorTables, ftsUpsert, insertVector } from './vector-store';

/**
 * Worker thread for searches and for work on all memories, which would block the windows. The main process only reads and
 * writes single memories.
 */
export type MemoryTasks = typeof tasks;

/** For the line number of each memory in a prompt. */
const NUMBER_TOKENS = 4;

const { vaultPath } = workerData as { vaultPath: string };
let db: MemoryDb;

const tasks = {
  open() {
    db = ensureMemoryDb(vaultPath, null);
    db.pragma('synchronous = NORMAL'); // index data can be rebuilt after a power failure
  },

  search: ({ query, embedding, options }: SearchRequest): FoundMemories =>
    searchStore(db, query, embedding, options),

  listItems: (): MemoryItem[] => listShownEntries(db).map(entryToMemoryItem),

  listEntryIds: (): Pick<MemoryEntry, 'id'>[] =>
    db.prepare<[], Pick<MemoryEntry, 'id'>>('SELECT id FROM memory_entries ORDER BY updated_at DESC').all(),

  /**
   * The memories with the newest texts that fit into a prompt of this size; with `isOnlyNew`, of categories without a current
   * summary.
   */
  listToSummarise(tokens: number, isOnlyNew: boolean): RemEntry[] {
    const rows = db
      .prepare<[], RemEntry>(
        `SELECT id, category, content FROM memory_entries
         WHERE enabled = 1 AND state <> 'archived' ORDER BY ${NEWEST_TEXT}`,
      )
      .all();
    const known = isOnlyNew ? findSummarised(db, groupByCategory(rows)) : [];
    let left = tokens;
    return rows.filter(({ category, content }) => {
      if (known.includes(category)) return false;
      const size = estimateTokens(content) + NUMBER_TOKENS;
      if (size > left) return false;
      left -= size;
      return true;
    });
  },

  readDims: (): number | null => toDims(readMark(db, 'dims')),

  /** Whether the index holds vectors of this model and length. */
  isIndexFor: (dims: number | null, model: string): boolean =>
    dims !== null && toDims(readMark(db, 'dims')) === dims && isIndexedBy(db, model),

  /**
   * Prepares the index for the vectors of a model. Vectors of another model are deleted, even with the same dimension.
   * Returns whether the vector table was rebuilt.
   */
  prepareIndex(dims: number, model: string): boolean {
    ensureMemoryDb(vaultPath, dims);
    const wasRebuilt = consumeMemoryRebuildFlag();
    if (!isIndexedBy(db, model)) emptyIndex();
    markIndexedBy(db, model);
    return wasRebuilt;
  },

  emptyIndex,

  /** Ids of the enabled memories without a vector, newest change first. */
  listUnindexed: (): string[] =>
    db
      .prepare<[], string>(
        `SELECT id FROM memory_entries
         WHERE enabled = 1 AND id NOT IN (SELECT entry_id FROM memory_vectors)
         ORDER BY updated_at DESC`,
      )
      .pluck()
      .all(),

  /**
   * Stores the vector and the text of a memory. Returns false when the memory was edited, disabled or deleted during the
   * request, or when the model has changed.
   */
  indexEntry: (id: string, content: string, vector: Float32Array, model: string): boolean =>
    db
      .transaction(() => {
        const entry = getMemoryEntry(db, id);
        if (!entry?.enabled || entry.content !== content || !isIndexedBy(db, model)) return false;
        insertVector(db, id, vector);
        ftsUpsert(db, id, content);
        markIndexedBy(db, model);
        return true;
      })
      .immediate(),

  findChangedNotes: (memoryDirName: string): NoteChanges =>
    findChangedNotes(db, vaultPath, toNotePath(vaultPath, getMemoryDir(vaultPath, memoryDirName))),

  /** The list of all memories for other programs. */
  renderList(path: string, written: string | undefined): RenderedList {
    const entries = listMemoryEntries(db).toSorted((a, b) => a.created_at - b.created_at);
    return renderList(path, written, entries.map(entryToListItem));
  },

  writeAggregates: (memoryDirName: string, onlyPresent: boolean): string[] =>
    writeAggregateFiles(vaultPath, memoryDirName, aggregate(listMemoryEntries(db)), onlyPresent),

  govern: (config: MemorySystemConfig, now: number): Governed => runGovernance(db, config, now),

  /** Checkpoint: moves the write-ahead log into the database file. */
  tidyUp(): void {
    db.pragma('wal_checkpoint(PASSIVE)');
  },

  close() {
    closeMemoryDb();
    parentPort?.close();
  },
};

/**
 * Categories whose summary is current: it covers their newest memories. Those that were left out for want of room are
 * older, and a change of a memory deletes the summary.
 */
const findSummarised = (db: MemoryDb, byCategory: ReadonlyMap<string, RemEntry[]>): string[] =>
  getMemorySummaries(db)
    .filter(({ category, entryIds }) => {
      const newest = byCategory.get(category)?.slice(0, entryIds.length) ?? [];
      return newest.length > 0 && newest.every(({ id }) => entryIds.includes(id));
    })
    .map(({ category }) => category);

/** Drops and creates the tables, which is much faster than deleting their rows. */
function emptyIndex(): void {
  db.transaction(() => {
    const dims = Number(readMark(db, 'dims'));
    db.exec('DROP TABLE memory_vectors; DROP TABLE memory_fts');
    createVectorTables(db, dims);
  }).immediate();
}

answerRequests(tasks);
