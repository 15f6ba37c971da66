import { parentPort, workerData } from 'node:worker_threads';

import { answerRequests } from '../../platform/threads';
import { estimateTokens } from '../../shared/tokens';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import type { MemorySystemConfig } from '../../shared/types/settings';
import { toDims } from './dims-migration';
import type { RemEntry } from './dream-service';
import { findNotes, type FoundNotes } from './find-notes';
import {
  closeMemoryDb,
  consumeMemoryRebuildFlag,
  ensureMemoryDb,
  getMemoryEntry,
  listMemoryEntries,
  listShownEntries,
  isIndexedBy,
  markIndexedBy,
  readMark,
  type MemoryDb,
} from './memory-db';
import { aggregate } from './memory-files';
import { type GovernanceReport, runGovernance } from './memory-governance';
import { writeAggregateFiles } from './memory-notes';
import { entryToMemoryItem } from './migration';
import { searchStore, type Embedding, type FoundMemories, type SearchOptions } from './search-store';
import { createVectorTables, ftsUpsert, insertVector } from './vector-store';

/**
 * The thread that works on all memories at once, which would hold up the windows. The main process itself reads and
 * writes single ones.
 */
export type MemoryTasks = typeof tasks;

const MAPPED_BYTES = 2 ** 30;
/** Each memory in a prompt stands in a numbered line. */
const NUMBER_TOKENS = 4;

const { vaultPath } = workerData as { vaultPath: string };
let db: MemoryDb;

const tasks = {
  open() {
    db = ensureMemoryDb(vaultPath, null);
    db.pragma(`mmap_size = ${MAPPED_BYTES}`); // halves the time of a search
    db.pragma('synchronous = NORMAL'); // what is written here can be made again
  },

  search: (query: string, embedding: Embedding | undefined, options: SearchOptions): FoundMemories =>
    searchStore(db, query, embedding, options),

  listItems: (): MemoryItem[] => listShownEntries(db).map(entryToMemoryItem),

  listEntryIds: (): Pick<MemoryEntry, 'id'>[] =>
    db.prepare<[], Pick<MemoryEntry, 'id'>>('SELECT id FROM memory_entries ORDER BY updated_at DESC').all(),

  /** The newest memories that a prompt has room for. */
  listNewest(tokens: number): RemEntry[] {
    const rows = db.prepare<[], RemEntry>(
      `SELECT id, category, content FROM memory_entries
       WHERE enabled = 1 AND state <> 'archived' ORDER BY updated_at DESC`,
    );
    let left = tokens;
    return rows.all().filter(({ content }) => {
      const size = estimateTokens(content) + NUMBER_TOKENS;
      if (size > left) return false;
      left -= size;
      return true;
    });
  },

  readDims: (): number | null => toDims(readMark(db, 'dims')),

  /**
   * Gets the index ready for the vectors of a model. Those of another one are dropped, also when they have the same
   * length. Returns whether the vector table had to be made anew.
   */
  prepareIndex(dims: number, model: string): boolean {
    ensureMemoryDb(vaultPath, dims);
    const wasRebuilt = consumeMemoryRebuildFlag();
    if (!isIndexedBy(db, model)) emptyIndex();
    markIndexedBy(db, model);
    return wasRebuilt;
  },

  emptyIndex,

  /** The enabled memories that have no vector yet, the newest change first. */
  listUnindexed: (): string[] =>
    db
      .prepare<[], string>(
        `SELECT id FROM memory_entries
         WHERE enabled = 1 AND trim(content) <> '' AND id NOT IN (SELECT entry_id FROM memory_vectors)
         ORDER BY updated_at DESC`,
      )
      .pluck()
      .all(),

  /**
   * Stores what was made from a memory. The endpoint has taken its time: a memory that was changed, switched off or
   * deleted meanwhile is left alone, and so is everything when another model has been chosen.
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

  findNotes: (folder: string, isNewStore: boolean): FoundNotes => findNotes(db, folder, isNewStore),

  /** Writes the notes about all memories; on wish only those that are there already. */
  writeAggregates(memoryDirName: string, onlyPresent: boolean): void {
    writeAggregateFiles(vaultPath, memoryDirName, aggregate(listMemoryEntries(db)), onlyPresent);
  },

  govern: (config: MemorySystemConfig, now: number): GovernanceReport => runGovernance(db, config, now),

  /** Moves what was written last into the main file, so that its log stays short. */
  tidyUp(): void {
    db.pragma('wal_checkpoint(PASSIVE)');
  },

  close() {
    closeMemoryDb();
    parentPort?.close();
  },
};

/** Dropping the tables takes a fraction of the time that deleting their rows does. */
function emptyIndex(): void {
  db.transaction(() => {
    const dims = Number(readMark(db, 'dims'));
    db.exec('DROP TABLE memory_vectors; DROP TABLE memory_fts');
    createVectorTables(db, dims);
  }).immediate();
}

answerRequests(tasks);
