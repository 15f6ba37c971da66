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
  'file_id',
];

/** Writes and removes notes in transactions: all rows of a note, or none. */
export interface NoteWriter {
  /** The `versionOf` the file when it was indexed. */
  knownVersion(path: string): string | undefined;
  /** The other paths at which the index has this very file. */
  otherPaths(note: IndexedNote): string[];
  /** With `keepsText` the text of a note, which is most of the work, stays as it is in the index. */
  write(notes: IndexedNote[], keepsText?: (note: IndexedNote) => boolean): void;
  remove(paths: string[]): void;
  /** Stores the move of a file that is no note: the index does not have it. */
  addMove(oldPath: string, newPath: string): void;
  /**
   * Where the file is now that lay at this path, at that time (epoch milliseconds) or most recently. Undefined when it was
   * not moved, or is gone.
   */
  findMoved(path: string, since?: number): string | undefined;
}

interface NoteRow {
  path: string;
  created_at: string;
  file_id: string | null;
}

/**
 * A move of a file from one path to another. The next one from there may be that of a file which lay there before, because moves are
 * noticed in any order. So each has in `left_after` the number of the last move at the time when its file was noticed to have left:
 * a file that came by a move has left after it.
 */
interface Move {
  number: number;
  new_path: string;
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
  const readNoteRow = db.prepare<[string], NoteRow>(
    'SELECT path, created_at, file_id FROM notes WHERE path = ?',
  );
  const dropNote = db.prepare<[string], NoteRow & { rowid: number }>(
    'DELETE FROM notes WHERE path = ? RETURNING rowid, path, created_at, file_id',
  );
  const dropText = db.prepare('DELETE FROM notes_fts WHERE rowid = ?');

  const readOtherPaths = db
    .prepare<[string | null, string], string>('SELECT path FROM notes WHERE file_id = ? AND path <> ?')
    .pluck();
  const putOlderDate = db.prepare('UPDATE notes SET created_at = min(created_at, ?) WHERE path = ?');
  const putGone = db.prepare(
    'INSERT OR REPLACE INTO files_gone (file_id, path, created_at, left_after) VALUES (?, ?, ?, ?)',
  );
  const takeGone = db.prepare<[string | null], { path: string; created_at: string; left_after: number }>(
    'DELETE FROM files_gone WHERE file_id = ? RETURNING path, created_at, left_after',
  );
  const lastNumber = db.prepare<[], number>('SELECT coalesce(max(number), 0) FROM note_moves').pluck();
  const putMove = db.prepare(
    'INSERT INTO note_moves (old_path, new_path, moved_at, left_after) VALUES (?, ?, ?, ?)',
  );
  const lastMove = db.prepare<[string], Move>(
    'SELECT number, new_path FROM note_moves WHERE old_path = ? ORDER BY number DESC LIMIT 1',
  );
  const nextMove = db.prepare<[string, number], Move>(
    'SELECT number, new_path FROM note_moves WHERE old_path = ? AND left_after >= ? ORDER BY number LIMIT 1',
  );
  const lastNumberAt = db
    .prepare<[number], number>('SELECT coalesce(max(number), 0) FROM note_moves WHERE moved_at <= ?')
    .pluck();

  /**
   * A file is no longer at its path: it is gone, or another one lies there. If the index does not know it at another path,
   * `files_gone` keeps it until it comes to one, perhaps after the next start.
   */
  const leave = ({ path, created_at, file_id }: NoteRow) => {
    if (file_id === null) return;
    const leftAfter = lastNumber.get();
    const place = readOtherPaths.get(file_id, path);
    if (place === undefined) return void putGone.run(file_id, path, created_at, leftAfter);
    putOlderDate.run(created_at, place);
    putMove.run(path, place, Date.now(), leftAfter);
  };

  const putRows = ({ row, tags, linkTargets }: IndexedNote) => {
    const { path, file_id } = row;
    const known = readNoteRow.get(path);
    const isOther = known?.file_id !== file_id;
    if (known && isOther) leave(known);
    const before = isOther ? takeGone.get(file_id) : undefined;
    if (before && before.path !== path) putMove.run(before.path, path, Date.now(), before.left_after);
    const number = putNote.get(row);
    if (before) putOlderDate.run(before.created_at, path);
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
  return {
    knownVersion: (path) => readVersion.get(path),
    otherPaths: ({ row }) => readOtherPaths.all(row.file_id, row.path),
    write: db.transaction(write),
    remove: db.transaction((paths: string[]) => paths.forEach(remove)),
    addMove: (oldPath, newPath) => void putMove.run(oldPath, newPath, Date.now(), lastNumber.get()),
    findMoved(path, since) {
      let move = since === undefined ? lastMove.get(path) : nextMove.get(path, lastNumberAt.get(since)!);
      let place: string | undefined;
      for (; move; move = nextMove.get(place, move.number)) place = move.new_path;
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
