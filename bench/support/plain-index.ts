/*
 * Keeps a small SQLite index of a vault's notes, tags, links and full text. `put` reads one note
 * and brings its rows up to date, `putAll` does this for the whole vault in a single transaction,
 * and `countChanged` compares the files' times with the stored ones. Paths relative to the vault
 * are the keys throughout.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, dirname } from 'node:path';

import Database from 'better-sqlite3';

const SCHEMA = `
  CREATE TABLE notes (path TEXT PRIMARY KEY, name TEXT, folder TEXT, words INTEGER, size INTEGER, mtime_ms INTEGER, preview TEXT);
  CREATE TABLE note_tags (path TEXT REFERENCES notes(path) ON DELETE CASCADE, tag TEXT, PRIMARY KEY (path, tag));
  CREATE TABLE note_links (source TEXT REFERENCES notes(path) ON DELETE CASCADE, target TEXT, PRIMARY KEY (source, target));
  CREATE VIRTUAL TABLE notes_fts USING fts5(path, name, content, tokenize='unicode61');
  CREATE INDEX by_folder ON notes(folder); CREATE INDEX by_time ON notes(mtime_ms);
  CREATE INDEX by_tag ON note_tags(tag); CREATE INDEX by_target ON note_links(target);`;

/** A minimal index as the baseline: synchronous, and on the calling thread. */
export interface PlainIndex {
  db: Database.Database;
  put(path: string): void;
  putAll(): void;
  clear(): void;
  countChanged(): number;
}

/**
 * The file must not contain these tables yet, as the schema creates them unconditionally.
 */
export function createPlainIndex(vault: string, file: string): PlainIndex {
  const db = new Database(file);
  db.pragma('journal_mode = WAL');
  db.pragma('synchronous = NORMAL');
  // Lets the deletion of a note take its tags and links along, which `clear` relies on.
  db.pragma('foreign_keys = ON');
  db.exec(SCHEMA);
  // Returns the row number for a new note and for a known one alike. The full text is stored under
  // the same number, so `put` can find and replace it.
  const putNote = db
    .prepare(
      `INSERT INTO notes VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (path) DO UPDATE SET mtime_ms = excluded.mtime_ms, words = excluded.words RETURNING rowid`,
    )
    .pluck();
  const dropTags = db.prepare('DELETE FROM note_tags WHERE path = ?');
  const putTag = db.prepare('INSERT OR IGNORE INTO note_tags VALUES (?, ?)');
  const dropLinks = db.prepare('DELETE FROM note_links WHERE source = ?');
  const putLink = db.prepare('INSERT OR IGNORE INTO note_links VALUES (?, ?)');
  const dropText = db.prepare('DELETE FROM notes_fts WHERE rowid = ?');
  const putText = db.prepare('INSERT INTO notes_fts (rowid, path, name, content) VALUES (?, ?, ?, ?)');
  const times = db.prepare<[], [string, number]>('SELECT path, mtime_ms FROM notes').raw();

  const put = (path: string) => {
    const raw = readFileSync(`${vault}/${path}`, 'utf8');
    const { size, mtimeMs } = statSync(`${vault}/${path}`);
    const [head = ''] = /^---\n[\s\S]*?\n---\n/.exec(raw) ?? [];
    const body = raw.slice(head.length);
    const name = basename(path, '.md');
    // Each Chinese character counts as a word, and so does each run of Latin letters or digits:
    // `我们 la mi` has four.
    const words = body.match(/[\u4e00-\u9fff]|\w+/g)?.length ?? 0;
    const preview = body.slice(0, 110);
    // Comes before the tags and links, whose foreign keys need the note's row.
    const number = putNote.get(path, name, dirname(path), words, size, Math.floor(mtimeMs), preview);
    dropTags.run(path);
    for (const tag of /^tags: \[(.*)\]$/m.exec(head)?.[1]?.split(', ') ?? []) putTag.run(path, tag);
    dropLinks.run(path);
    // The target ends at a bracket, a pipe or a hash: `[[note 5#Top|see]]` is stored as `note
    // 5.md`.
    for (const [, target] of body.matchAll(/\[\[([^\]|#]+)/g)) putLink.run(path, `${target}.md`);
    dropText.run(number);
    putText.run(number, path, name, body);
  };
  return {
    db,
    put: db.transaction(put),
    putAll: db.transaction(() => listNotes(vault).forEach(put)),
    // Not wrapped in a transaction like the others, because VACUUM can't run inside one.
    clear: () => void db.exec('DELETE FROM notes; DELETE FROM notes_fts; VACUUM'),
    countChanged() {
      const known = new Map(times.all());
      // Rounded down as in `put`, or fractions of a millisecond would make unchanged notes look
      // changed. A new note has no stored time and counts as changed; a deleted one isn't listed
      // and doesn't count.
      const changed = (path: string) => Math.floor(statSync(`${vault}/${path}`).mtimeMs) !== known.get(path);
      return listNotes(vault).filter(changed).length;
    },
  };
}

/**
 * `folder` is empty or ends in a slash, so that names can simply be appended. Whatever starts with
 * a dot is left out, folders with all their contents.
 */
export function listNotes(vault: string, folder = ''): string[] {
  return readdirSync(`${vault}/${folder}`, { withFileTypes: true }).flatMap((entry) => {
    if (entry.name.startsWith('.')) return [];
    return entry.isDirectory() ? listNotes(vault, `${folder}${entry.name}/`) : `${folder}${entry.name}`;
  });
}
