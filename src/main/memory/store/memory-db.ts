import { existsSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

import type Database from 'better-sqlite3';
import type * as SqliteVec from 'sqlite-vec';

import { fileIdentity, openWithLog } from '../../../platform/files';
import { isDatabaseDamage } from '../../../platform/threads';
import type { MemoryEntry, MemoryState } from '../../../shared/types/memory';
import { isRecord, textList, tryTo } from '../../../shared/values';
import { isVaultMissing, makeFolder } from '../../vault/files/vault-folder';
import { decideDimsMigration, toDims } from './dims-migration';
import { computeContentHash } from './memory-entry-utils';
import type { ShownEntry } from './memory-item';
import { prepareOnce } from './prepare-once';
import { createVectorTables, deleteFts, deleteVector } from './vector-store';

/**
 * The main process and the memory thread both write to the store. A transaction has to begin as "immediate": one that
 * reads before it writes fails with "database is locked" when the other has written in between.
 */
export type MemoryDb = Database.Database;

/** Summary of one category, written by the consolidation. */
export interface MemorySummary {
  category: string;
  summary: string;
  /** The summarised memories. */
  entryIds: string[];
  tokenCount: number | null;
  updatedAt: number;
}

/** What the consolidation summarises of a memory. */
export type RemEntry = Pick<MemoryEntry, 'id' | 'category' | 'content'>;

interface OpenStore {
  db: MemoryDb;
  vaultPath: string;
  file: string | undefined;
  /** The write-ahead log of this file. */
  log: string | undefined;
  wasRebuilt: boolean;
  /** The error that has shown that the file is damaged. */
  damage?: unknown;
}

const BUSY_TIMEOUT_MS = 5000;
/** Without a limit, the write-ahead log keeps the size of the largest change, and sync services copy all of it. */
const MAX_LOG_BYTES = 4_000_000;
const METRIC = 'cosine';
const FORGOTTEN_AT = 'forgotten_at';
/** Limits the query; the section of the system prompt has room for fewer. */
const MAX_PROMPT_MEMORIES = 400;
/** Order of the memories for a model. A switch or another category does not make an old text true again. */
export const NEWEST_TEXT = 'ifnull(content_updated_at, updated_at) DESC';

const COLUMNS = [
  'id',
  'content',
  'category',
  'source',
  'provenance',
  'layer',
  'score',
  'recall_count',
  'enabled',
  'created_at',
  'updated_at',
  'last_recalled_at',
  'expires_at',
  'metadata',
  'content_hash',
  'token_count',
  'summary',
  'parent_id',
  'state',
  'file_path',
  'conflict_with',
  'content_updated_at',
  'note_path',
] as const satisfies (keyof MemoryEntry)[];

// Other programs read this file: its tables and columns stay as they are, and new columns may be empty.
const ENTRIES = `
CREATE TABLE IF NOT EXISTS memory_entries (
  id TEXT PRIMARY KEY,
  content TEXT NOT NULL,
  category TEXT NOT NULL,
  source TEXT NOT NULL,
  provenance TEXT,
  layer TEXT NOT NULL DEFAULT 'semantic',
  score REAL NOT NULL DEFAULT 0.5,
  recall_count INTEGER NOT NULL DEFAULT 0,
  enabled INTEGER NOT NULL DEFAULT 1,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  last_recalled_at INTEGER,
  expires_at INTEGER,
  metadata TEXT,
  content_hash TEXT,
  token_count INTEGER DEFAULT 0,
  summary TEXT,
  parent_id TEXT,
  state TEXT NOT NULL DEFAULT 'active',
  file_path TEXT,
  conflict_with TEXT
);
`;
/** Columns that stores of other programs lack. One that replaces a row leaves the last columns empty. */
const COLUMN_MIGRATIONS = [
  ['content_hash', 'TEXT'],
  ['token_count', 'INTEGER DEFAULT 0'],
  ['summary', 'TEXT'],
  ['parent_id', 'TEXT'],
  ['state', "TEXT NOT NULL DEFAULT 'active'"],
  ['file_path', 'TEXT'],
  ['conflict_with', 'TEXT'],
  ['content_updated_at', 'INTEGER'],
  ['note_path', 'TEXT'],
];
const INDEXES_AND_SUMMARIES = `
CREATE INDEX IF NOT EXISTS idx_memory_entries_layer ON memory_entries(layer);
CREATE INDEX IF NOT EXISTS idx_memory_entries_source ON memory_entries(source);
CREATE INDEX IF NOT EXISTS idx_memory_entries_enabled ON memory_entries(enabled);
CREATE INDEX IF NOT EXISTS idx_memory_entries_state ON memory_entries(state);
CREATE INDEX IF NOT EXISTS idx_memory_entries_hash ON memory_entries(content_hash);
CREATE UNIQUE INDEX IF NOT EXISTS idx_memory_entries_note ON memory_entries(note_path);
CREATE TABLE IF NOT EXISTS memory_summaries (
  category TEXT PRIMARY KEY,
  summary TEXT NOT NULL,
  entry_ids TEXT NOT NULL,
  token_count INTEGER,
  updated_at INTEGER NOT NULL
);
`;
/** Other programs keep a memory whose note was emptied. */
const WITHOUT_TEXT = "DELETE FROM memory_entries WHERE trim(content, char(32, 9, 10, 13)) = ''";

const require = createRequire(import.meta.url); // lazy loading: the window opens without waiting for SQLite

let open: OpenStore | undefined;

export const memoryPathOf = (vaultPath: string): string => join(vaultPath, '.marigrove', 'memory.db');

/**
 * Opens the memory database of a vault and closes any other. Rebuilds the vector table when the dimension has changed,
 * also in a database that is already open. Null means an unknown dimension. The main process opens it without a busy
 * timeout, which would block the windows.
 */
export function ensureMemoryDb(
  vaultPath: string,
  targetDims: number | null,
  { busyTimeoutMs = BUSY_TIMEOUT_MS } = {},
): MemoryDb {
  if (open?.vaultPath !== vaultPath) {
    closeMemoryDb();
    const path = memoryPathOf(vaultPath);
    const db = openStore(path, vaultPath, busyTimeoutMs);
    open = { db, vaultPath, file: fileIdentity(path), log: fileIdentity(logOf(path)), wasRebuilt: false };
  }
  const store = open;
  try {
    store.db
      .transaction(() => {
        if (prepareVectorTable(store.db, targetDims)) store.wasRebuilt = true;
        createEntryTables(store.db);
      })
      .immediate();
  } catch (error) {
    closeMemoryDb();
    throw error;
  }
  return store.db;
}

/** The open store of the current vault. */
export const getMemoryDb = (): MemoryDb | null => open?.db ?? null;

/** Whether the open file still lies at its path. Sync services replace it, `git clean` deletes it, and its disk may be away. */
export const isMemoryDbInPlace = (): boolean =>
  open !== undefined && fileIdentity(memoryPathOf(open.vaultPath)) === open.file;

/** Whether the store has to be opened again. While the disk of the vault is away, that would not help. */
export const isMemoryDbLost = (): boolean =>
  open === undefined ||
  open.damage !== undefined ||
  (!isMemoryDbInPlace() && !isVaultMissing(open.vaultPath));

/** Remembers an error that shows damage: the next use opens the store again. */
export function noticeDamage(error: unknown): void {
  if (open && isDatabaseDamage(error)) open.damage = error;
}

const logOf = (path: string): string => `${path}-wal`;

/**
 * When another file has taken the place of the open one, the write-ahead log beside it belongs to one of the two. That of the
 * new file is moved into it, because SQLite would delete it together with the old file. That of the old one has to go, because
 * SQLite would write it into the new file. Returns the error that has shown damage of the file that lies there now.
 */
export function closeMemoryDb(): unknown {
  if (!open) return undefined;
  const { db, vaultPath, log, damage } = open;
  const path = memoryPathOf(vaultPath);
  const isReplaced = existsSync(path) && !isMemoryDbInPlace();
  const hasOldLog = log !== undefined && fileIdentity(logOf(path)) === log;
  if (isReplaced && !hasOldLog) tryTo(() => emptyLog(path, vaultPath));
  tryTo(() => db.close());
  if (isReplaced && hasOldLog) for (const end of ['-wal', '-shm']) tryTo(() => rmSync(path + end));
  open = undefined;
  return isReplaced ? undefined : damage;
}

/** Checkpoint. */
function emptyLog(path: string, vaultPath: string): void {
  const db = openStore(path, vaultPath);
  db.pragma('wal_checkpoint(TRUNCATE)');
  db.close();
}

/** Whether the vector table was rebuilt, and is empty now. Reading the flag resets it. */
export function consumeMemoryRebuildFlag(): boolean {
  const wasRebuilt = open?.wasRebuilt ?? false;
  if (open) open.wasRebuilt = false;
  return wasRebuilt;
}

function openStore(path: string, vaultPath: string, timeout = BUSY_TIMEOUT_MS): MemoryDb {
  const Sqlite: typeof Database = require('better-sqlite3');
  const { load }: typeof SqliteVec = require('sqlite-vec');
  makeFolder(dirname(path), vaultPath);
  const db = openWithLog(path, (file) => new Sqlite(file, { timeout }));
  try {
    load(db);
    db.pragma('synchronous = FULL'); // memories must survive a power failure
    db.pragma(`journal_size_limit = ${MAX_LOG_BYTES}`);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Returns whether the table was rebuilt. */
function prepareVectorTable(db: MemoryDb, targetDims: number | null): boolean {
  db.exec('CREATE TABLE IF NOT EXISTS schema_version (key TEXT PRIMARY KEY, value TEXT NOT NULL)');
  const storedDims = toDims(readMark(db, 'dims'));
  const { action, dims } = decideDimsMigration(storedDims, toDims(targetDims));
  const hasOtherMetric = storedDims !== null && readMark(db, 'vec_metric') !== METRIC;
  const isReplaced = action === 'rebuild' || hasOtherMetric;
  if (isReplaced || action === 'init') db.exec('DROP TABLE IF EXISTS memory_vectors');
  markForgotten(db, 0); // sets a missing time, or one ahead of now, to now
  createVectorTables(db, dims); // may be missing after a crash
  writeMark(db, 'dims', String(dims));
  writeMark(db, 'vec_metric', METRIC);
  return isReplaced;
}

function createEntryTables(db: MemoryDb): void {
  db.exec(ENTRIES);
  const present = db.prepare("SELECT name FROM pragma_table_info('memory_entries')").pluck().all();
  for (const [column = '', definition] of COLUMN_MIGRATIONS) {
    if (!present.includes(column)) db.exec(`ALTER TABLE memory_entries ADD COLUMN ${column} ${definition}`);
  }
  db.exec(INDEXES_AND_SUMMARIES); // after the migration, because two indexes need a new column
  if (!present.includes('note_path')) db.exec(WITHOUT_TEXT);
  addMissingHashes(db);
}

/** Without hashes, a store would take the same statement a second time. */
function addMissingHashes(db: MemoryDb): void {
  const rows = db
    .prepare<[], Pick<MemoryEntry, 'id' | 'content'>>(
      'SELECT id, content FROM memory_entries WHERE content_hash IS NULL',
    )
    .all();
  const update = db.prepare('UPDATE memory_entries SET content_hash = ? WHERE id = ?');
  for (const { id, content } of rows) update.run(computeContentHash(content), id);
}

/** Runs a change that can be repeated after a power failure, so that it need not wait for the disk (fsync). */
export function withoutFlush<Result>(db: MemoryDb, change: () => Result): Result {
  db.pragma('synchronous = NORMAL');
  try {
    return change();
  } finally {
    db.pragma('synchronous = FULL');
  }
}

/** Key-value pairs about the store itself. */
export const readMark = (db: MemoryDb, key: string): string | undefined =>
  db.prepare<[string], string>('SELECT value FROM schema_version WHERE key = ?').pluck().get(key);

export function writeMark(db: MemoryDb, key: string, value: string): void {
  if (readMark(db, key) === value) return;
  db.prepare('INSERT OR REPLACE INTO schema_version (key, value) VALUES (?, ?)').run(key, value);
}

/**
 * When a memory was last deleted, corrected or switched off, in epoch milliseconds. What was said before that may tell it, and is
 * not extracted. A sync service brings this time together with the store in which the memory is missing. A store without it does
 * not tell what was forgotten.
 */
export const readForgottenAt = (db: MemoryDb): number => Number(readMark(db, FORGOTTEN_AT) ?? Infinity);

/** The later time counts, but never one ahead of now: a wrong clock would stop all remembering. */
const markForgotten = (db: MemoryDb, time: number): void =>
  writeMark(db, FORGOTTEN_AT, String(Math.min(Date.now(), Math.max(readForgottenAt(db), time))));

/** Stores which embedding model the vectors come from. */
export const markIndexedBy = (db: MemoryDb, model: string): void => writeMark(db, 'embedding_model', model);

/** Some stores do not name the model; theirs is assumed to be the current one. */
export const isIndexedBy = (db: MemoryDb, model: string): boolean =>
  (readMark(db, 'embedding_model') ?? model) === model;

/**
 * Inserts or replaces a memory. When its text changes or it is disabled, the same transaction deletes the derived data:
 * its vector, its full-text row and the summary of its category. Another date of the text deletes the summary alone.
 */
export function insertMemoryEntry(db: MemoryDb, entry: MemoryEntry): void {
  db.transaction(() => {
    const before = getMemoryEntry(db, entry.id);
    const isSaidAsBefore = before?.content === entry.content && (entry.enabled || !before.enabled);
    if (before && !isSaidAsBefore) forgetDerived(db, entry.id, changeTime(before, entry));
    else if (before && before.content_updated_at !== entry.content_updated_at) forgetSummaries(db, entry.id);
    prepareOnce(
      db,
      `INSERT INTO memory_entries (${COLUMNS.join(', ')})
       VALUES (${COLUMNS.map((column) => `@${column}`).join(', ')})
       ON CONFLICT (id) DO UPDATE SET ${COLUMNS.map((column) => `${column} = excluded.${column}`).join(', ')}`,
    ).run({
      ...entry,
      enabled: entry.enabled ? 1 : 0,
      metadata: toJson(entry.metadata),
      conflict_with: toJson(entry.conflict_with),
    });
  }).immediate();
}

/** A correction has the date of its new text, because another computer notices it later. A switch has none. */
function changeTime(before: MemoryEntry, { enabled, content_updated_at }: MemoryEntry): number {
  const isSwitchedOff = before.enabled && !enabled;
  const isNewer = content_updated_at > before.content_updated_at;
  return isNewer && !isSwitchedOff ? content_updated_at : Date.now();
}

export const getMemoryEntry = (db: MemoryDb, id: string): MemoryEntry | null =>
  getMemoryEntriesByIds(db, [id]).get(id) ?? null;

/** Newest change first. Slow in a large store, so call it only in the memory thread. */
export const listMemoryEntries = (db: MemoryDb): MemoryEntry[] =>
  db.prepare<[], Row>('SELECT * FROM memory_entries ORDER BY updated_at DESC').all().map(rowToEntry);

/** The memory whose note has this path, relative to the vault. */
export function findEntryByNote(db: MemoryDb, notePath: string): MemoryEntry | null {
  const row = prepareOnce<[string], Row>(db, 'SELECT * FROM memory_entries WHERE note_path = ?').get(
    notePath,
  );
  return row ? rowToEntry(row) : null;
}

export const listWithoutNote = (db: MemoryDb): string[] =>
  prepareOnce<[], string>(db, 'SELECT id FROM memory_entries WHERE note_path IS NULL').pluck().all();

/** When the memory folder is missing, or another one was chosen. The memories whose notes are in `keptFolder` keep them. */
export function forgetNotePaths(db: MemoryDb, keptFolder: string | null = null): void {
  prepareOnce(
    db,
    `UPDATE memory_entries SET note_path = NULL WHERE note_path IS NOT NULL
       AND (@start IS NULL OR substr(note_path, 1, length(@start)) <> @start)`,
  ).run({ start: keptFolder && `${keptFolder}/` });
}

export function getMemoryEntriesByIds(db: MemoryDb, ids: readonly string[]): Map<string, MemoryEntry> {
  if (ids.length === 0) return new Map();
  const rows = prepareOnce<[string], Row>(
    db,
    'SELECT * FROM memory_entries WHERE id IN (SELECT value FROM json_each(?))',
  ).all(JSON.stringify(ids));
  return new Map(rows.map((row) => [row.id, rowToEntry(row)]));
}

/** The columns for the memory screen, newest change first. A text that was corrected in its note is a change, too. */
export const listShownEntries = (db: MemoryDb): ShownEntry[] =>
  db
    .prepare<[], Row>(
      `SELECT id, content, category, source, provenance, layer, recall_count, enabled, created_at,
         max(updated_at, ifnull(content_updated_at, 0)) AS updated_at, last_recalled_at, metadata
       FROM memory_entries ORDER BY updated_at DESC`,
    )
    .all()
    .map((row) => ({ ...row, enabled: row.enabled === 1, metadata: parseMetadata(row.metadata) }));

/** The memories for the system prompt: pinned ones and preferences, newest text first. */
export function listPromptMemories(db: MemoryDb): MemoryEntry[] {
  const select = (condition: string) =>
    db
      .prepare<[], Row>(
        `SELECT * FROM memory_entries WHERE enabled = 1 AND ${condition}
         ORDER BY ${NEWEST_TEXT} LIMIT ${MAX_PROMPT_MEMORIES}`,
      )
      .all();
  const rows = [...select("layer = 'pinned'"), ...select("category = 'preference' AND layer <> 'pinned'")];
  return rows.map(rowToEntry).toSorted((a, b) => b.content_updated_at - a.content_updated_at);
}

export function deleteMemoryEntryRow(db: MemoryDb, id: string): void {
  db.transaction(() => {
    forgetDerived(db, id);
    db.prepare('DELETE FROM memory_entries WHERE id = ?').run(id);
  }).immediate();
}

export function findEntryByContentHash(db: MemoryDb, hash: string): MemoryEntry | null {
  const row = db.prepare<[string], Row>('SELECT * FROM memory_entries WHERE content_hash = ?').get(hash);
  return row ? rowToEntry(row) : null;
}

/** A memory that is recalled often gains importance. Starting at 0.5, the fifth recall reaches the score for pinning. */
export const RECALL_GAIN = 0.02;

export function bumpRecall(db: MemoryDb, id: string, now: number): void {
  db.prepare(
    `UPDATE memory_entries SET recall_count = recall_count + 1, last_recalled_at = ?,
       score = max(score, min(1, round(score + ${RECALL_GAIN}, 4))) WHERE id = ?`,
  ).run(now, id);
}

/** Stores the ids of the memories that supersede this one. */
export function setMemoryConflict(db: MemoryDb, id: string, ids: readonly string[]): void {
  db.prepare('UPDATE memory_entries SET conflict_with = ? WHERE id = ?').run(JSON.stringify(ids), id);
}

export function upsertMemorySummary(db: MemoryDb, summary: MemorySummary): void {
  db.prepare(
    `INSERT OR REPLACE INTO memory_summaries (category, summary, entry_ids, token_count, updated_at)
     VALUES (?, ?, ?, ?, ?)`,
  ).run(
    summary.category,
    summary.summary,
    JSON.stringify(summary.entryIds),
    summary.tokenCount ?? null,
    summary.updatedAt,
  );
}

/** Newest first. */
export const getMemorySummaries = (db: MemoryDb): MemorySummary[] =>
  prepareOnce<[], SummaryRow>(db, 'SELECT * FROM memory_summaries ORDER BY updated_at DESC')
    .all()
    .map(({ category, summary, entry_ids, token_count, updated_at }) => ({
      category,
      summary,
      entryIds: textList(parseJson(entry_ids)),
      tokenCount: token_count,
      updatedAt: updated_at,
    }));

/** Deletes the derived data. */
function forgetDerived(db: MemoryDb, id: string, forgottenAt = Date.now()): void {
  markForgotten(db, forgottenAt);
  deleteVector(db, id);
  deleteFts(db, id);
  forgetSummaries(db, id);
}

/** A summary still contains the old text of the memory, or what was newer than that. */
function forgetSummaries(db: MemoryDb, id: string): void {
  for (const { category, entryIds } of getMemorySummaries(db)) {
    if (entryIds.includes(id)) db.prepare('DELETE FROM memory_summaries WHERE category = ?').run(category);
  }
}

type Row = Omit<
  MemoryEntry,
  'enabled' | 'metadata' | 'conflict_with' | 'token_count' | 'state' | 'content_updated_at'
> & {
  enabled: number;
  metadata: string | null;
  conflict_with: string | null;
  token_count: number | null;
  state: MemoryState | null;
  content_updated_at: number | null;
};

interface SummaryRow {
  category: string;
  summary: string;
  entry_ids: string;
  token_count: number | null;
  updated_at: number;
}

function rowToEntry(row: Row): MemoryEntry {
  const conflicts = parseJson(row.conflict_with);
  return {
    ...row,
    enabled: row.enabled === 1,
    metadata: parseMetadata(row.metadata),
    conflict_with: Array.isArray(conflicts) ? textList(conflicts) : null,
    token_count: row.token_count ?? 0,
    state: row.state ?? 'active',
    content_updated_at: row.content_updated_at ?? row.updated_at,
  };
}

function parseMetadata(json: string | null): MemoryEntry['metadata'] {
  const metadata = parseJson(json);
  return isRecord(metadata) ? metadata : null;
}

/** Ignores invalid JSON, so that a single damaged row does not break the whole list. */
const parseJson = (json: string | null): unknown =>
  json ? tryTo((): unknown => JSON.parse(json)) : undefined;

const toJson = (value: unknown): string | null => (value == null ? null : JSON.stringify(value));
