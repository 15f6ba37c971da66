import type { MemoryEntry } from '../../../shared/types/memory';
import { RECALL_GAIN } from '../store/memory-db';
import { computeContentHash, timeAfter } from '../store/memory-entry-utils';
import { asInNote } from './memory-files';

/** Decides whether a note or the row of its memory is newer. */

/** Whether a person has changed the text. Without a row, its memory has been deleted. */
export const isRewritten = (note: MemoryEntry, row?: Pick<MemoryEntry, 'content'> | null): boolean =>
  (!row || asInNote(row.content) !== note.content) && !isWrittenByProgram(note);

const isWrittenByProgram = ({ content, content_hash }: MemoryEntry): boolean =>
  computeContentHash(content) === content_hash;

/**
 * Whether the note has to be read in: a person has changed its text, or another computer has written it later. File times
 * are unreliable, because sync services and copies change them.
 */
export const isNoteNewer = (note: MemoryEntry, row: MemoryEntry): boolean =>
  isRewritten(note, row) || (note.updated_at > row.updated_at && !isSaidInRow(note, row));

const isSaidInRow = (note: MemoryEntry, row: MemoryEntry): boolean =>
  asInNote(row.content) === note.content &&
  (['category', 'enabled', 'layer', 'state'] as const).every((key) => note[key] === row[key]);

/** The score in a note, which a person may have changed, and what the recalls since its writing have added. */
const withLaterRecalls = (row: MemoryEntry, note: MemoryEntry): number =>
  Math.min(
    note.score + RECALL_GAIN * Math.max(0, row.recall_count - note.recall_count),
    Math.max(row.score, note.score),
  );

/** The memory as the note tells it. Of a note that is older than the row only the text counts, which a person has changed. */
export function withNote(row: MemoryEntry, note: MemoryEntry): MemoryEntry {
  const isOld = note.updated_at < row.updated_at;
  const said = isOld ? { ...row, content: note.content, summary: null, conflict_with: null } : note;
  return {
    ...said,
    metadata: row.metadata, // notes have neither metadata nor new counters
    score: isOld ? row.score : withLaterRecalls(row, note),
    recall_count: Math.max(row.recall_count, said.recall_count),
    last_recalled_at: Math.max(row.last_recalled_at ?? 0, said.last_recalled_at ?? 0) || null,
    updated_at: note.updated_at > row.updated_at ? note.updated_at : timeAfter(row.updated_at),
  };
}
