import { escapeFtsQuery, truncateFtsQuery } from './fts-query';
import type { MemoryDb } from './memory-db';
import { prepareOnce } from './prepare-once';

/** The two search indexes of the memory database: a vector table and a full-text table of trigrams. */

export interface VectorCandidate {
  entryId: string;
  /** Cosine distance, from 0 for the same direction to 2. */
  distance: number;
}

export interface TextCandidate {
  entryId: string;
  /** BM25 value: lower is better. */
  score: number;
}

/** Limit of the vector extension. */
const MAX_NEIGHBOURS = 4096;

export function createVectorTables(db: MemoryDb, dims: number): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS memory_fts_map (
      rowid INTEGER PRIMARY KEY AUTOINCREMENT,
      entry_id TEXT UNIQUE NOT NULL
    );
    CREATE VIRTUAL TABLE IF NOT EXISTS memory_fts USING fts5(content, tokenize='trigram');
  `);
  if (!Number.isInteger(dims)) throw new Error(`Vectors cannot have this length: ${dims}`);
  db.exec(`
    CREATE VIRTUAL TABLE IF NOT EXISTS memory_vectors
    USING vec0(entry_id TEXT PRIMARY KEY, embedding FLOAT[${dims}] distance_metric=cosine)
  `);
}

/** Inserts or replaces a vector. Deletes it first, because the table does not support "INSERT OR REPLACE". */
export function insertVector(db: MemoryDb, entryId: string, embedding: ArrayLike<number>): void {
  db.transaction(() => {
    deleteVector(db, entryId);
    db.prepare('INSERT INTO memory_vectors (entry_id, embedding) VALUES (?, ?)').run(
      entryId,
      toBytes(embedding),
    );
  }).immediate();
}

export const knnSearch = (db: MemoryDb, embedding: ArrayLike<number>, k: number): VectorCandidate[] =>
  db
    .prepare<[Buffer, number], VectorCandidate>(
      `SELECT entry_id AS entryId, distance FROM memory_vectors
       WHERE embedding MATCH ? AND k = ? ORDER BY distance`,
    )
    .all(toBytes(embedding), Math.min(k, MAX_NEIGHBOURS));

export function deleteVector(db: MemoryDb, entryId: string): void {
  prepareOnce(db, 'DELETE FROM memory_vectors WHERE entry_id = ?').run(entryId);
}

/** Inserts or replaces a text. The row number stays the same, because a full-text table has no other key. */
export function ftsUpsert(db: MemoryDb, entryId: string, content: string): void {
  db.transaction(() => {
    const known = findTextRow(db, entryId);
    if (known !== undefined) prepareOnce(db, 'DELETE FROM memory_fts WHERE rowid = ?').run(known);
    const row =
      known ?? db.prepare('INSERT INTO memory_fts_map (entry_id) VALUES (?)').run(entryId).lastInsertRowid;
    db.prepare('INSERT INTO memory_fts (rowid, content) VALUES (?, ?)').run(row, content);
  }).immediate();
}

/** Finds texts that contain the query, which must have at least three characters. */
export function ftsSearch(db: MemoryDb, query: string, limit = 10): TextCandidate[] {
  const text = query.replaceAll('\0', '').trim(); // SQLite would end the phrase at a NUL character
  if (!text) return [];
  return db
    .prepare<[string, number], TextCandidate>(
      `SELECT m.entry_id AS entryId, bm25(memory_fts) AS score
       FROM memory_fts JOIN memory_fts_map m ON m.rowid = memory_fts.rowid
       WHERE memory_fts MATCH ? ORDER BY score LIMIT ?`,
    )
    .all(escapeFtsQuery(truncateFtsQuery(text)), limit);
}

export function deleteFts(db: MemoryDb, entryId: string): void {
  const row = findTextRow(db, entryId);
  if (row === undefined) return;
  prepareOnce(db, 'DELETE FROM memory_fts WHERE rowid = ?').run(row);
  prepareOnce(db, 'DELETE FROM memory_fts_map WHERE rowid = ?').run(row);
}

const findTextRow = (db: MemoryDb, entryId: string): number | undefined =>
  prepareOnce<[string], number>(db, 'SELECT rowid FROM memory_fts_map WHERE entry_id = ?')
    .pluck()
    .get(entryId);

function toBytes(embedding: ArrayLike<number>): Buffer {
  const floats = embedding instanceof Float32Array ? embedding : Float32Array.from(embedding);
  return Buffer.from(floats.buffer, floats.byteOffset, floats.byteLength);
}
