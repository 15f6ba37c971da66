import { basename, join } from 'node:path';

import { listNotes } from '../../platform/files';
import type { MemoryEntry } from '../../shared/types/memory';
import { getMemoryEntriesByIds, type MemoryDb } from './memory-db';
import { computeContentHash } from './memory-entry-utils';
import { asInNote, entryToRelPath, isAggregate } from './memory-files';
import { readEntryFile } from './memory-notes';

export interface FoundNotes {
  /** Paths of the notes by memory id; the first one is the memory's own note, the others are copies. */
  paths: [id: string, paths: string[]][];
  /** Notes that were edited while the program was closed. */
  edited: string[];
}

interface Note {
  path: string;
  entry: MemoryEntry;
}

/**
 * Finds edited notes by comparing contents. File times are unreliable, because sync services and copies change them. For a
 * new store, which replaces a lost one, all notes count.
 */
export function findNotes(db: MemoryDb, folder: string, isNewStore: boolean): FoundNotes {
  const notes = new Map<string, Note[]>();
  for (const name of listNotes(folder)) {
    const path = join(folder, name);
    const entry = isAggregate(basename(name)) ? null : readEntryFile(path);
    if (entry?.id) notes.set(entry.id, [...(notes.get(entry.id) ?? []), { path, entry }]);
  }
  const rows = getMemoryEntriesByIds(db, [...notes.keys()]);
  const found: FoundNotes = { paths: [], edited: [] };
  for (const [id, ofMemory] of notes) {
    const row = rows.get(id);
    const ordered = ofMemory.toSorted((a, b) => rank(b, folder, row) - rank(a, folder, row));
    found.paths.push([id, ordered.map(({ path }) => path)]);
    const [own] = ordered;
    if (own && (isNewStore ? !row : isEdited(own.entry, row))) found.edited.push(own.path);
  }
  return found;
}

/** Identifies a memory's own note by its file name; otherwise the newest one is taken. */
function rank({ path, entry }: Note, folder: string, row: MemoryEntry | undefined): number {
  if (row && path === join(folder, entryToRelPath(row))) return Infinity;
  if (row && basename(path) === row.file_path) return Number.MAX_VALUE;
  return entry.updated_at;
}

/** A note written by the program matches its own content hash. */
const isEdited = ({ content, content_hash }: MemoryEntry, row: MemoryEntry | undefined): boolean =>
  (!row || asInNote(row.content) !== content) && computeContentHash(content) !== content_hash;
