import { basename, join } from 'node:path';

import { listNotes } from '../../platform/files';
import type { MemoryEntry } from '../../shared/types/memory';
import { getMemoryEntriesByIds, type MemoryDb } from './memory-db';
import { computeContentHash } from './memory-entry-utils';
import { asInNote, entryToRelPath, isAggregate } from './memory-files';
import { readEntryFile } from './memory-notes';

export interface FoundNotes {
  /** The notes of each memory, its own first. */
  paths: [id: string, paths: string[]][];
  /** Notes that a person changed while the program was closed. */
  edited: string[];
}

interface Note {
  path: string;
  entry: MemoryEntry;
}

/**
 * Looks through the notes for what the store does not know. The time of a file does not tell it, because sync services
 * and copies set it. A new store, made after the old one was lost, takes everything.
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

/** A memory's own note has the name that the memory gives it, or had when it was read last. */
function rank({ path, entry }: Note, folder: string, row: MemoryEntry | undefined): number {
  if (row && path === join(folder, entryToRelPath(row))) return Infinity;
  if (row && basename(path) === row.file_path) return Number.MAX_VALUE;
  return entry.updated_at;
}

/** The program writes a note together with its hash. */
const isEdited = ({ content, content_hash }: MemoryEntry, row: MemoryEntry | undefined): boolean =>
  (!row || asInNote(row.content) !== content) && computeContentHash(content) !== content_hash;
