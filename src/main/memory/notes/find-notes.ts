import { basename, join } from 'node:path';

import { listNotes } from '../../../platform/files';
import type { MemoryEntry } from '../../../shared/types/memory';
import { tryTo } from '../../../shared/values';
import {
  findIdsByNote,
  getMemoryEntriesByIds,
  readLastSaid,
  wasMemoryDeleted,
  writeLastSaid,
  type MemoryDb,
} from '../store/memory-db';
import { isNoteNewer, isRewritten, sayingOf } from './compare-notes';
import { asInNote, entryToRelPath, isAggregate } from './memory-files';
import { findUndecided, isEarlierNote, readEntryFile } from './memory-notes';

export interface FoundNotes {
  /** Paths of the notes by memory id; the first one is the memory's own note, the others are copies. */
  paths: [id: string, paths: string[]][];
  /** Notes that were changed while the program was closed, and those of deleted memories. */
  edited: string[];
  /** Ids of the memories whose notes were replaced as a whole, so that their properties are gone. */
  replaced: string[];
}

interface Note {
  path: string;
  entry: MemoryEntry;
}

/** Finds the notes that are newer than their rows. For a new store, which replaces a lost one, all notes count. */
export function findNotes(db: MemoryDb, folder: string, isNewStore: boolean): FoundNotes {
  const notes = new Map<string, Note[]>();
  const others: string[] = [];
  const undecided = new Map<string, string[]>();
  for (const name of listNotes(folder)) {
    const path = join(folder, name);
    const entry = isAggregate(basename(name)) ? null : readEntryFile(path);
    if (entry?.id) notes.set(entry.id, [...(notes.get(entry.id) ?? []), { path, entry }]);
    else if (entry) others.push(path);
    else {
      const id = findUndecided(path);
      if (id) undecided.set(id, [...(undecided.get(id) ?? []), path]);
    }
  }
  const rows = getMemoryEntriesByIds(db, [...notes.keys()]);
  const found: FoundNotes = { paths: [], edited: [], replaced: [] };
  for (const [id, paths] of undecided) if (!notes.has(id)) found.paths.push([id, paths]);
  const unknown: [id: string, said: string][] = []; // an older version has written these notes
  for (const path of others) {
    const id = findIdsByNote(db, basename(path)).find((memory) => !notes.has(memory));
    if (!id) continue;
    notes.set(id, []);
    found.paths.push([id, [path]]);
    found.replaced.push(id);
  }
  for (const [id, ofMemory] of notes) {
    const row = rows.get(id);
    const [own, ...copies] = ofMemory.toSorted((a, b) => rank(b, folder, row) - rank(a, folder, row));
    if (!own) continue;
    if (!row && wasMemoryDeleted(db, id)) {
      found.edited.push(...ofMemory.map(({ path }) => path));
      continue;
    }
    found.paths.push([id, [own, ...copies].map(({ path }) => path)]);
    const isRead = row !== undefined && isNewStore; // by an import that was interrupted
    const said = sayingOf(own.entry);
    const isSame = row !== undefined && said === sayingOf(row);
    if (isSame && readLastSaid(db, id) !== said) unknown.push([id, said]);
    const isNewer = !row || (!isRead && (!isSame || isNoteNewer(own.entry, row)));
    const known = row ?? own.entry;
    const changed = copies.filter(
      ({ path, entry }) =>
        isRewritten(entry, known) ||
        (!isRead && (isNoteNewer(entry, known) || isEarlierNote(folder, path, entry, known))),
    );
    found.edited.push(...[...(isNewer ? [own] : []), ...changed].map(({ path }) => path));
  }
  const keepSaid = db.transaction(() => {
    for (const [id, said] of unknown) writeLastSaid(db, id, said);
  });
  if (unknown.length > 0) tryTo(() => keepSaid.immediate()); // another program may lock the database
  return found;
}

/** Identifies a memory's own note by its file name, or else by its text; otherwise the newest one is taken. */
function rank({ path, entry }: Note, folder: string, row: MemoryEntry | undefined): number {
  if (row && path === join(folder, entryToRelPath(row))) return Infinity;
  if (row && basename(path) === row.file_path) return Number.MAX_VALUE;
  if (row && asInNote(row.content) === entry.content) return Number.MAX_SAFE_INTEGER;
  return entry.updated_at;
}
