import type { NoteDatabase } from './database';
import { INDEXED_VERSION, type IndexedNote } from './read-note';

const COLUMNS = [
  'path',
  'name',
  'folder',
  'folder_full',
  'word_count',
  'file_size',
  'created_at',
  'modified_at',
  'mtime_ms',
  'outlink_count',
  'external_link_count',
  'task_count',
  'task_done_count',
  'note_type',
  'title',
  'cover_ref',
  'preview',
];

/** Writes and removes notes in transactions: all rows of a note, or none. */
export interface NoteWriter {
  /** The `versionOf` the file when it was indexed. */
  knownVersion(path: string): string | undefined;
  /** Notes whose paths differ from this one in upper and lower case alone. */
  otherSpellings(path: string): string[];
  /** With `keepsText` the text of a note, which is most of the work, stays as it is in the index. */
  write(notes: IndexedNote[], keepsText?: (note: IndexedNote) => boolean): void;
  /** Writes a note that is new in the index: if it was moved, the removal of its old path may be reported later. */
  add(note: IndexedNote): void;
  remove(paths: string[]): void;
}

interface RemovedNote extends Record<string, string | number> {
  rowid: number;
  created_at: string;
}

/** Limits what is kept to recognise moved notes. */
const MAX_MOVES = 100_000;

const fingerprintOf = ({ file_size, mtime_ms }: Record<string, string | number>): string =>
  `${file_size}/${mtime_ms}`;

export function createNoteWriter(db: NoteDatabase): NoteWriter {
  const values = COLUMNS.map((column) => `@${column}`);
  // Atomic writes replace the file, and with it the creation date on most disks: the older date is the true one.
  // Setting the key as well would write all of its index entries anew and check every tag and link.
  const updates = COLUMNS.filter((column) => column !== 'path').map((column) =>
    column === 'created_at'
      ? 'created_at = min(created_at, excluded.created_at)'
      : `${column} = excluded.${column}`,
  );
  // An upsert instead of REPLACE, which would change the rowid.
  const putNote = db
    .prepare(
      `INSERT INTO notes (${COLUMNS.join()}) VALUES (${values.join()})
       ON CONFLICT (path) DO UPDATE SET ${updates.join()} RETURNING rowid`,
    )
    .pluck();
  const putText = db.prepare(
    'INSERT OR REPLACE INTO notes_fts (rowid, path, name, content) VALUES (?, ?, ?, ?)',
  );
  const putTags = createListWriter(db, 'note_tags', 'path', 'tag');
  const putLinks = createListWriter(db, 'note_links', 'source', 'target');
  const readVersion = db
    .prepare<[string], string>(`SELECT ${INDEXED_VERSION} FROM notes WHERE path = ?`)
    .pluck();
  const readEquallyLong = db
    .prepare<[string, string], string>('SELECT path FROM notes WHERE length(path) = length(?) AND path <> ?')
    .pluck();
  const dropNote = db.prepare<[string], RemovedNote>(
    'DELETE FROM notes WHERE path = ? RETURNING rowid, file_size, mtime_ms, created_at',
  );
  const dropText = db.prepare('DELETE FROM notes_fts WHERE rowid = ?');

  /** Creation dates of removed notes. A move arrives as a removal and a new note with the same size and time. */
  const datesOfRemoved = new Map<string, string>();
  /** The same for a new note that arrives before the removal: its path. */
  const pathsOfAdded = new Map<string, string>();
  const putOlderDate = db.prepare('UPDATE notes SET created_at = min(created_at, ?) WHERE path = ?');

  const putRows = ({ row, tags, linkTargets }: IndexedNote) => {
    const { path } = row;
    const movedDate = datesOfRemoved.get(fingerprintOf(row));
    const number = putNote.get(
      movedDate && movedDate < row.created_at ? { ...row, created_at: movedDate } : row,
    );
    putTags(path, tags);
    putLinks(path, linkTargets);
    return number;
  };
  // Writes all texts last, because a statement on another table makes the text index flush its buffer.
  const write = (notes: IndexedNote[], keepsText: (note: IndexedNote) => boolean = () => false) => {
    const numbers = notes.map(putRows);
    for (const [index, note] of notes.entries()) {
      if (!keepsText(note)) putText.run(numbers[index], note.row.path, note.row.name, note.body);
    }
  };
  const remove = (path: string) => {
    const removed = dropNote.get(path);
    if (!removed) return;
    dropText.run(removed.rowid);
    const fingerprint = fingerprintOf(removed);
    const added = pathsOfAdded.get(fingerprint);
    if (added !== undefined) putOlderDate.run(removed.created_at, added);
    if (datesOfRemoved.size >= MAX_MOVES) datesOfRemoved.clear();
    datesOfRemoved.set(fingerprint, removed.created_at);
  };
  const writeAtOnce = db.transaction(write);
  return {
    knownVersion: (path) => readVersion.get(path),
    otherSpellings: (path) =>
      readEquallyLong.all(path, path).filter((other) => other.toLowerCase() === path.toLowerCase()),
    write: writeAtOnce,
    add(note) {
      writeAtOnce([note]);
      if (pathsOfAdded.size >= MAX_MOVES) pathsOfAdded.clear();
      pathsOfAdded.set(fingerprintOf(note.row), note.row.path);
    },
    remove: db.transaction((paths: string[]) => paths.forEach(remove)),
  };
}

/** Replaces the tags or links of a note. Most changes of a note leave them as they are, and then nothing is written. */
function createListWriter(db: NoteDatabase, table: string, owner: string, column: string) {
  const read = db.prepare<[string], string>(`SELECT ${column} FROM ${table} WHERE ${owner} = ?`).pluck();
  const drop = db.prepare(`DELETE FROM ${table} WHERE ${owner} = ?`);
  const put = db.prepare(`INSERT OR IGNORE INTO ${table} (${owner}, ${column}) VALUES (?, ?)`);
  return (path: string, items: string[]): void => {
    const known = new Set(read.all(path));
    if (known.size === items.length && items.every((item) => known.has(item))) return;
    if (known.size > 0) drop.run(path);
    for (const item of items) put.run(path, item);
  };
}
