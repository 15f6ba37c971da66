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
  remove(paths: string[]): void;
}

interface RemovedNote extends Record<string, string | number> {
  rowid: number;
  created_at: string;
}

const MAX_REMOVED_DATES = 100_000;

const fingerprintOf = ({ file_size, mtime_ms }: Record<string, string | number>): string =>
  `${file_size}/${mtime_ms}`;

export function createNoteWriter(db: NoteDatabase): NoteWriter {
  const values = COLUMNS.map((column) => `@${column}`);
  // Atomic writes replace the file, and with it the creation date on most disks: the older date is the true one.
  const updates = COLUMNS.map((column) =>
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
  const dropTags = db.prepare('DELETE FROM note_tags WHERE path = ?');
  const putTag = db.prepare('INSERT OR IGNORE INTO note_tags VALUES (?, ?)');
  const dropLinks = db.prepare('DELETE FROM note_links WHERE source = ?');
  const putLink = db.prepare('INSERT OR IGNORE INTO note_links VALUES (?, ?)');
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

  const putRows = ({ row, tags, linkTargets }: IndexedNote) => {
    const { path } = row;
    const movedDate = datesOfRemoved.get(fingerprintOf(row));
    const number = putNote.get(
      movedDate && movedDate < row.created_at ? { ...row, created_at: movedDate } : row,
    );
    dropTags.run(path);
    for (const tag of tags) putTag.run(path, tag);
    dropLinks.run(path);
    for (const target of linkTargets) putLink.run(path, target);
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
    if (datesOfRemoved.size >= MAX_REMOVED_DATES) datesOfRemoved.clear();
    datesOfRemoved.set(fingerprintOf(removed), removed.created_at);
  };
  return {
    knownVersion: (path) => readVersion.get(path),
    otherSpellings: (path) =>
      readEquallyLong.all(path, path).filter((other) => other.toLowerCase() === path.toLowerCase()),
    write: db.transaction(write),
    remove: db.transaction((paths: string[]) => paths.forEach(remove)),
  };
}
