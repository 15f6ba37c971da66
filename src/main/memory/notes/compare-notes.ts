import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';

import { listNotes } from '../../../platform/files';
import type { MemoryEntry } from '../../../shared/types/memory';
import { listMemoryEntries, RECALL_GAIN, type MemoryDb } from '../store/memory-db';
import { computeContentHash, estimateTokenCount, normalizeMemoryState } from '../store/memory-entry-utils';
import { asInNote, findAddedProperties, isAggregate } from './memory-files';
import { hasNoText, isMemoryNote, readEntryFile, readText } from './memory-notes';

/** The memory as its note has it. The database adds what the program itself has counted and found out. */
export function withNote(row: MemoryEntry, note: MemoryEntry): MemoryEntry {
  const isSameText = asInNote(row.content) === note.content;
  const content = isSameText ? row.content : note.content;
  const isWrittenByHand = computeContentHash(note.content) !== note.content_hash;
  const recalls = Math.max(0, row.recall_count - note.recall_count);
  const score = Math.min(1, Number((note.score + RECALL_GAIN * recalls).toFixed(4)));
  return {
    ...note,
    id: row.id,
    content,
    content_hash: computeContentHash(content),
    token_count: estimateTokenCount(content),
    state: normalizeMemoryState(note.state),
    metadata: row.metadata,
    score: Math.max(score, note.score),
    recall_count: Math.max(row.recall_count, note.recall_count),
    last_recalled_at: Math.max(row.last_recalled_at ?? 0, note.last_recalled_at ?? 0) || null,
    ...(isSameText
      ? {
          content_updated_at: Math.max(row.content_updated_at, note.content_updated_at),
          conflict_with: note.conflict_with ?? row.conflict_with,
          file_path: row.file_path,
        }
      : isWrittenByHand && { content_updated_at: Date.now() }),
  };
}

/** Two notes that differ in dates and counters alone say the same. */
export const saysSame = (one: MemoryEntry, other: MemoryEntry): boolean =>
  isDeepStrictEqual(sayingOf(one), sayingOf(other));

const sayingOf = ({ content, category, enabled, layer, state }: MemoryEntry) => [
  asInNote(content),
  category,
  enabled,
  layer,
  state,
];

const addedTo = (path: string): string[] => findAddedProperties(readText(path) ?? '');

export interface NoteChanges {
  /** Notes that say something else than their rows, then those that are gone. */
  changed: string[];
  /** Notes without a text, and copies that say the same as their original. */
  surplus: string[];
}

/**
 * Compares all notes with the rows. Of notes that say the same, the one with the shortest name counts, so that every computer
 * chooses the same.
 */
export function findChangedNotes(db: MemoryDb, vaultPath: string, memoryFolder: string): NoteChanges {
  const rows = new Map(listMemoryEntries(db).map((entry) => [entry.note_path, entry]));
  rows.delete(null);
  const found: NoteChanges = { changed: [], surplus: [] };
  const originals = new Map<string, { path: string; note: MemoryEntry }[]>();
  const names = listNotes(join(vaultPath, memoryFolder)).filter((name) => !isAggregate(basename(name)));
  for (const name of names.toSorted((a, b) => a.length - b.length || (a < b ? -1 : 1))) {
    const path = join(vaultPath, memoryFolder, name);
    const row = rows.get(`${memoryFolder}/${name}`);
    rows.delete(`${memoryFolder}/${name}`);
    const note = readEntryFile(path, row);
    if (!note || !(row || isMemoryNote(path, note))) continue;
    const sameId = (note.id && originals.get(note.id)) || [];
    const isCopy = sameId.some(
      (other) => saysSame(other.note, note) && isDeepStrictEqual(addedTo(other.path), addedTo(path)),
    );
    if (hasNoText(note) || isCopy) found.surplus.push(path);
    else if (!row || !isDeepStrictEqual({ ...withNote(row, note), note_path: row.note_path }, row)) {
      found.changed.push(path);
    }
    originals.set(note.id, [...sameId, { path, note }]);
  }
  const gone = [...rows.keys()].map((path) => join(vaultPath, path ?? ''));
  found.changed.push(...gone.filter((path) => !existsSync(path)));
  return found;
}
