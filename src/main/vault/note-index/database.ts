import Database from 'better-sqlite3';

import { openWithLog } from '../../../platform/files';
import { VOWEL_SIGNS } from './text-search';

export type NoteDatabase = Database.Database;

const BUSY_TIMEOUT_MS = 5000;

// Do not rename tables or columns: other programs may read this file, and models are told its schema.
const SCHEMA = `
CREATE TABLE IF NOT EXISTS notes (
  path TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  folder TEXT NOT NULL,
  folder_full TEXT NOT NULL,
  word_count INTEGER DEFAULT 0,
  file_size INTEGER DEFAULT 0,
  created_at TEXT NOT NULL,
  modified_at TEXT NOT NULL,
  mtime_ms INTEGER NOT NULL,
  outlink_count INTEGER DEFAULT 0,
  external_link_count INTEGER DEFAULT 0,
  task_count INTEGER DEFAULT 0,
  task_done_count INTEGER DEFAULT 0,
  note_type TEXT DEFAULT '',
  title TEXT DEFAULT '',
  cover_ref TEXT DEFAULT '',
  preview TEXT DEFAULT ''
);
CREATE TABLE IF NOT EXISTS note_tags (
  path TEXT NOT NULL REFERENCES notes(path) ON DELETE CASCADE,
  tag TEXT NOT NULL,
  PRIMARY KEY (path, tag)
);
CREATE TABLE IF NOT EXISTS note_links (
  source TEXT NOT NULL REFERENCES notes(path) ON DELETE CASCADE,
  target TEXT NOT NULL,
  PRIMARY KEY (source, target)
);
CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT);
CREATE TABLE IF NOT EXISTS note_moves (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  old_path TEXT NOT NULL,
  new_path TEXT NOT NULL,
  moved_at INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_moves_old ON note_moves(old_path);
CREATE TABLE IF NOT EXISTS files_gone (
  file_id TEXT PRIMARY KEY,
  path TEXT NOT NULL UNIQUE,
  created_at TEXT NOT NULL,
  left_after INTEGER NOT NULL
);
CREATE VIEW IF NOT EXISTS notes_enriched AS
SELECT n.*,
  (SELECT COUNT(*) FROM note_links l WHERE l.target = n.path) AS backlink_count,
  (SELECT COUNT(*) FROM note_links l
    WHERE l.source = n.path AND NOT EXISTS (SELECT 1 FROM notes t WHERE t.path = l.target)) AS broken_link_count
FROM notes n;
CREATE INDEX IF NOT EXISTS idx_notes_folder ON notes(folder);
CREATE INDEX IF NOT EXISTS idx_notes_created ON notes(created_at);
CREATE INDEX IF NOT EXISTS idx_notes_modified ON notes(modified_at);
CREATE INDEX IF NOT EXISTS idx_tags_tag ON note_tags(tag);
CREATE INDEX IF NOT EXISTS idx_links_target ON note_links(target);
`;

/** Opens the index file of a vault for writing, and migrates an older schema. */
export function openNoteDatabase(path: string): NoteDatabase {
  const db = openWithLog(path, (file) => new Database(file, { timeout: BUSY_TIMEOUT_MS }));
  try {
    db.pragma('synchronous = NORMAL'); // a power failure may lose the last writes, which the next sync repeats
    db.pragma('foreign_keys = ON');
    db.transaction(() => {
      db.exec(SCHEMA);
      addDisplayColumns(db);
      addFileIds(db);
      createTextIndex(db);
      if (!db.prepare('SELECT 1 FROM notes LIMIT 1').get()) markRulesApplied(db);
    })();
  } catch (error) {
    db.close();
    throw error;
  }
  return db;
}

export const readMeta = (db: NoteDatabase, key: string): unknown =>
  db.prepare('SELECT value FROM meta WHERE key = ?').pluck().get(key);

export function writeMeta(db: NoteDatabase, key: string, value: string): void {
  db.prepare('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)').run(key, value);
}

/**
 * Raise this when tags, links, dates or other figures are read from the notes by new rules: the next sync reads all notes
 * again, and keeps the text index.
 */
const RULES = '8';

export const hasNewRules = (db: NoteDatabase): boolean => readMeta(db, 'reading_rules') !== RULES;

export const markRulesApplied = (db: NoteDatabase): void => writeMeta(db, 'reading_rules', RULES);

const hasColumn = (db: NoteDatabase, name: string): boolean =>
  db.prepare("SELECT 1 FROM pragma_table_info('notes') WHERE name = ?").get(name) !== undefined;

function addDisplayColumns(db: NoteDatabase): void {
  if (hasColumn(db, 'title')) return;
  for (const column of ['title', 'cover_ref', 'preview']) {
    db.exec(`ALTER TABLE notes ADD COLUMN ${column} TEXT DEFAULT ''`);
  }
  writeMeta(db, 'need_meta_rescan', '1');
}

/** Notes that were moved used to be recognised by their texts. */
function addFileIds(db: NoteDatabase): void {
  if (hasColumn(db, 'file_id')) return;
  db.exec(`
    ALTER TABLE notes ADD COLUMN file_id TEXT;
    CREATE INDEX idx_notes_file ON notes(file_id);
    ALTER TABLE note_moves ADD COLUMN left_after INTEGER;
    UPDATE note_moves SET left_after = number - 1;
    DROP TABLE IF EXISTS notes_gone;
  `);
}

/** Change this when the text index changes: the next sync then builds it anew. */
const TEXT_ROWS = 'by note, letters apart';

/**
 * The columns "path" and "name" are for joins; "path_words" is searched, where a word counts as ten in the text. A row has the
 * same rowid as its note, because a lookup by path would scan all text.
 */
function createTextIndex(db: NoteDatabase): void {
  if (readMeta(db, 'text_rows') === TEXT_ROWS) return;
  db.exec(`
    DROP TABLE IF EXISTS notes_fts;
    CREATE VIRTUAL TABLE notes_fts
      USING fts5(path, name, content, path_words, tokenize='unicode61 tokenchars ${VOWEL_SIGNS}');
    INSERT INTO notes_fts (notes_fts, rank) VALUES ('rank', 'bm25(0, 0, 1, 10)');
  `);
  if (db.prepare('SELECT 1 FROM notes LIMIT 1').get()) writeMeta(db, 'need_meta_rescan', '1');
  writeMeta(db, 'text_rows', TEXT_ROWS);
}
