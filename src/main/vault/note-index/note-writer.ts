import { startOf } from '../../../shared/cut-text';
import { isOtherText } from '../../../shared/is-other-text';
import { startStopwatch, type Stopwatch } from '../../../shared/stopwatch';
import type { NoteDatabase } from './database';
import { INDEXED_VERSION, type IndexedNote } from './read-note';
import { withGaps } from './text-search';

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
  /** Stores the move of a file that is no note: the index cannot recognise it by its text. */
  addMove(oldPath: string, newPath: string): void;
  /**
   * Where the file is now that lay at this path, at that time (epoch milliseconds) or most recently. Undefined when it was
   * not moved, or is gone.
   */
  findMoved(path: string, since?: number): string | undefined;
}

interface NoteRow extends Record<string, string | number> {
  path: string;
  created_at: string;
  preview: string;
}

/** In characters: a short note changes most of its preview when somebody writes on. */
const BEGINNING = 12;
/** The same for a note without its creation date, which the file loses when an editor replaces it. */
const LONG_BEGINNING = 60;

/** Limits what is kept to recognise moved notes. */
const MAX_KEPT = 300_000;

/** A new note counts as a deleted one that was written on only when it comes and the other goes at the same time. */
const RENAME_MS = 5000;

/**
 * By which a moved note is recognised, the surest first: of equal notes in a moved folder the name tells which is which, and
 * a note that was renamed and written on still begins as before.
 */
const fingerprintsOf = ({ file_size, mtime_ms, name, preview, created_at }: NoteRow): string[] => [
  `${file_size}/${mtime_ms}/${name}`,
  `${file_size}/${mtime_ms}//${preview}`,
  ...(preview ? [`${created_at}//${startOf(preview, BEGINNING)}`] : []),
  ...(preview.length >= LONG_BEGINNING ? [`//${startOf(preview, LONG_BEGINNING)}`] : []),
];

/** Notes that have come or gone, by their fingerprints. */
function createNoteMemory() {
  const notes = new Map<string, { note: NoteRow; age: Stopwatch }>();
  return {
    /** Finds the one that is the same note at another path. It is found once: a further one is a copy. */
    take(note: NoteRow, isLikely: (other: NoteRow) => boolean = () => true): NoteRow | undefined {
      const found = fingerprintsOf(note)
        .map((fingerprint) => notes.get(fingerprint))
        .find(
          (other, index) =>
            other &&
            other.note.path !== note.path &&
            (index < 2 || other.age() < RENAME_MS) &&
            isLikely(other.note),
        );
      for (const fingerprint of found ? fingerprintsOf(found.note) : []) {
        if (notes.get(fingerprint) === found) notes.delete(fingerprint);
      }
      return found?.note;
    },
    keep(note: NoteRow) {
      if (notes.size >= MAX_KEPT) notes.clear();
      const kept = { note, age: startStopwatch() };
      for (const fingerprint of fingerprintsOf(note)) notes.set(fingerprint, kept);
    },
  };
}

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
    'INSERT OR REPLACE INTO notes_fts (rowid, path, name, content, path_words) VALUES (?, ?, ?, ?, ?)',
  );
  const putTags = createListWriter(db, 'note_tags', 'path', 'tag');
  const putLinks = createListWriter(db, 'note_links', 'source', 'target');
  const readVersion = db
    .prepare<[string], string>(`SELECT ${INDEXED_VERSION} FROM notes WHERE path = ?`)
    .pluck();
  const readEquallyLong = db
    .prepare<[string, string], string>('SELECT path FROM notes WHERE length(path) = length(?) AND path <> ?')
    .pluck();
  const noteRow = 'rowid, path, name, file_size, mtime_ms, created_at, preview';
  const readNoteRow = db.prepare<[string], NoteRow>(`SELECT ${noteRow} FROM notes WHERE path = ?`);
  const dropNote = db.prepare<[string], NoteRow>(`DELETE FROM notes WHERE path = ? RETURNING ${noteRow}`);
  const dropText = db.prepare('DELETE FROM notes_fts WHERE rowid = ?');

  /** A move arrives as a removal and a new note that is like it, or the other way round. */
  const removed = createNoteMemory();
  const added = createNoteMemory();
  /** The program may end between the two. */
  const putGone = db.prepare('INSERT INTO notes_gone (note, gone_at) VALUES (?, ?)');
  const lastGone = db.prepare<[number], string>(
    'SELECT note FROM notes_gone WHERE gone_at > (SELECT max(gone_at) FROM notes_gone) - ? ORDER BY rowid',
  );
  for (const note of lastGone.pluck().all(RENAME_MS)) removed.keep(JSON.parse(note) as NoteRow);
  db.exec('DELETE FROM notes_gone');
  const putOlderDate = db.prepare('UPDATE notes SET created_at = min(created_at, ?) WHERE path = ?');
  const putMove = db.prepare('INSERT INTO note_moves (old_path, new_path, moved_at) VALUES (?, ?, ?)');
  const firstMove = db.prepare<[string, number], { number: number; new_path: string }>(
    'SELECT number, new_path FROM note_moves WHERE old_path = ? AND number > ? ORDER BY number LIMIT 1',
  );
  const lastMoveBefore = db
    .prepare<[number], number | null>('SELECT max(number) FROM note_moves WHERE moved_at < ?')
    .pluck();
  const lastMove = db
    .prepare<[string], number | null>('SELECT max(number) FROM note_moves WHERE old_path = ?')
    .pluck();

  /** Whether a note that was added is still where it came to. */
  const isThere = ({ path, preview }: NoteRow): boolean => {
    const note = readNoteRow.get(path);
    return note !== undefined && !isOtherText(preview, note.preview);
  };

  /** A note is no longer at its path. */
  const leave = (note: NoteRow) => {
    const now = added.take(note, isThere);
    if (!now) {
      putGone.run(JSON.stringify(note), Date.now());
      return removed.keep(note);
    }
    putOlderDate.run(note.created_at, now.path);
    putMove.run(note.path, now.path, Date.now());
  };

  const putRows = ({ row, tags, linkTargets }: IndexedNote) => {
    const { path } = row;
    const known = readNoteRow.get(path);
    // Another note has taken the name of one that was renamed.
    if (known && known.mtime_ms !== row.mtime_ms && isOtherText(known.preview, row.preview)) leave(known);
    const before = known ? undefined : removed.take(row);
    if (before) putMove.run(before.path, path, Date.now());
    const number = putNote.get(
      before && before.created_at < row.created_at ? { ...row, created_at: before.created_at } : row,
    );
    putTags(path, tags);
    putLinks(path, linkTargets);
    return number;
  };
  // Writes all texts last, because a statement on another table makes the text index flush its buffer.
  const write = (notes: IndexedNote[], keepsText: (note: IndexedNote) => boolean = () => false) => {
    const numbers = notes.map(putRows);
    for (const [index, note] of notes.entries()) {
      const { path, name } = note.row;
      if (!keepsText(note)) putText.run(numbers[index], path, name, note.text, withGaps(path));
    }
  };
  const remove = (path: string) => {
    const note = dropNote.get(path);
    if (!note) return;
    dropText.run(note.rowid);
    leave(note);
  };
  const writeAtOnce = db.transaction(write);
  return {
    knownVersion: (path) => readVersion.get(path),
    otherSpellings: (path) =>
      readEquallyLong.all(path, path).filter((other) => other.toLowerCase() === path.toLowerCase()),
    write: writeAtOnce,
    add(note) {
      writeAtOnce([note]);
      added.keep(note.row);
    },
    remove: db.transaction((paths: string[]) => paths.forEach(remove)),
    addMove: (oldPath, newPath) => void putMove.run(oldPath, newPath, Date.now()),
    findMoved(path, since) {
      let place: string | undefined;
      let number = since === undefined ? (lastMove.get(path) ?? 0) - 1 : (lastMoveBefore.get(since) ?? 0);
      for (let move = firstMove.get(path, number); move; move = firstMove.get(place, number)) {
        ({ number, new_path: place } = move);
      }
      return place;
    },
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
