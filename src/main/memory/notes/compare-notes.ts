import { timeAfter } from '../../../shared/time-after';
import type { MemoryEntry } from '../../../shared/types/memory';
import { RECALL_GAIN } from '../store/memory-db';
import { computeContentHash, withText } from '../store/memory-entry-utils';
import { isEmptied } from '../store/memory-item';
import { asInNote } from './memory-files';

/**
 * Joins a note with the row of its memory. The text and the other properties are compared apart: one computer may have
 * corrected the text, and another one switched the memory off later.
 */

const PARTS = ['content', 'category', 'enabled', 'layer', 'state'] as const;
type Part = (typeof PARTS)[number];

/** Whether a person has changed the text. Without a row, its memory has been deleted. */
export const isRewritten = (note: MemoryEntry, row?: Pick<MemoryEntry, 'content'> | null): boolean =>
  (!row || hasOtherText(note, row)) && !isWrittenByProgram(note);

export const hasOtherText = (note: MemoryEntry, row: Pick<MemoryEntry, 'content'>): boolean =>
  asInNote(row.content) !== note.content;

export const isWrittenByProgram = ({ content, content_hash }: MemoryEntry): boolean =>
  computeContentHash(content) === content_hash;

/**
 * Whether a person has corrected the memory in its note. File times are unreliable, because sync services and copies change
 * them: they only count when the program has changed the memory since, and could not write it into the note.
 */
export const isCorrected = (note: MemoryEntry, row: MemoryEntry): boolean =>
  isRewritten(note, row) &&
  (note.updated_at >= row.updated_at || note.content_updated_at > row.content_updated_at);

export const hasNewerText = (note: MemoryEntry, row: MemoryEntry): boolean =>
  isCorrected(note, row) || (hasOtherText(note, row) && note.content_updated_at > row.content_updated_at);

/** Whether the note has to be read in: a person has changed its text, or another computer has written it later. */
export const isNoteNewer = (note: MemoryEntry, row: MemoryEntry): boolean =>
  differs(withNote(row, note), row);

export const differs = (one: MemoryEntry, other: MemoryEntry): boolean =>
  one.content_updated_at !== other.content_updated_at || PARTS.some((part) => one[part] !== other[part]);

/** Whether somebody has put a text back into the note of an emptied memory, as with the "Undo" of an editor. */
const isFilledAgain = (note: MemoryEntry, row: MemoryEntry): boolean => isEmptied(row) && !isEmptied(note);

const pick = (entry: MemoryEntry, parts: readonly Part[]): Partial<MemoryEntry> =>
  Object.fromEntries(parts.map((part) => [part, entry[part]]));

/** What a note says, apart from dates and counters. Of its text only the hash: nothing of a forgotten one stays behind. */
export const sayingOf = (entry: MemoryEntry): string =>
  JSON.stringify({ ...pick(entry, PARTS), content: computeContentHash(asInNote(entry.content)) });

/**
 * Joins a row with the memory's own note. What somebody has changed there since this computer last wrote or read it (`said`)
 * holds as it stands, whatever its dates: an editor may have undone it, and git asks which text shall stay. Dates only decide
 * about what was changed here as well, and could not be written. `isPutBack`: git has put the note there as a whole.
 */
export function withOwnNote(
  row: MemoryEntry,
  note: MemoryEntry,
  said = '{}',
  isPutBack = false,
): MemoryEntry {
  const last = JSON.parse(said) as Record<string, unknown>;
  const unchangedIn = (entry: MemoryEntry) => {
    const now = JSON.parse(sayingOf(entry)) as Record<string, unknown>;
    return PARTS.filter((part) => now[part] === last[part]);
  };
  const unchanged = unchangedIn(row);
  // The program switches no memory without a new date, so somebody has done it in the note.
  if (note.updated_at === row.updated_at) unchanged.push('enabled');
  const seen = { ...note, ...pick({ ...row, content: asInNote(row.content) }, unchangedIn(note)) };
  const isEdited =
    isCorrected(seen, row) ||
    isFilledAgain(seen, row) ||
    (unchanged.includes('content') && hasOtherText(seen, row));
  const joined = withNote(row, seen, isEdited);
  // Somebody has corrected an earlier version, or an editor has saved it once more.
  const isOlder = note.updated_at < row.updated_at;
  if (isOlder && !isPutBack) return joined;
  const decided = { ...joined, ...pick(seen, unchanged), content: joined.content };
  // Git may also bring the note of an older branch, which does not tell again what was switched off since.
  return isOlder && !row.enabled ? { ...decided, enabled: false } : decided;
}

/** The score in a note, which a person may have changed, and what the recalls since its writing have added. */
const withLaterRecalls = (row: MemoryEntry, note: MemoryEntry): number =>
  Math.min(
    note.score + RECALL_GAIN * Math.max(0, row.recall_count - note.recall_count),
    Math.max(row.score, note.score),
  );

/** `isEdited`: a person has changed the text of the note, so it counts whatever its date. */
export function withNote(
  row: MemoryEntry,
  note: MemoryEntry,
  isEdited = isCorrected(note, row),
): MemoryEntry {
  const isNewer = note.updated_at > row.updated_at || (isEdited && note.updated_at === row.updated_at);
  const newer = isNewer ? note : row;
  const { content, summary, conflict_with, file_path, content_updated_at } =
    isEdited || hasNewerText(note, row) ? note : row;
  const textDate = hasOtherText(note, row)
    ? content_updated_at
    : isRewritten(note)
      ? row.content_updated_at // the note has only the time of its file
      : Math.max(note.content_updated_at, row.content_updated_at); // the agent may have saved the same text again
  const isOlder = content_updated_at <= row.content_updated_at;
  // The nightly promotion keeps the date, so the computer that has made a later change may not have known it.
  const isPinned = !isEdited && newer.state !== 'archived' && [row, note].some(isPromoted);
  return {
    ...newer,
    ...(isPinned && { state: 'pinned', layer: 'pinned' }),
    content,
    summary,
    conflict_with,
    file_path,
    metadata: row.metadata, // notes have neither metadata nor new counters
    score: isNewer ? withLaterRecalls(row, note) : row.score,
    recall_count: Math.max(row.recall_count, note.recall_count),
    last_recalled_at: Math.max(row.last_recalled_at ?? 0, note.last_recalled_at ?? 0) || null,
    // Not `updated_at`: the text alone was changed, and another computer may have switched the memory off before.
    content_updated_at: isEdited && isOlder ? timeAfter(row.content_updated_at) : textDate,
  };
}

/** The same for a version that a sync service has put aside. A person has written its text, but not unpinned the memory. */
export function withConflictCopy(row: MemoryEntry, note: MemoryEntry): MemoryEntry {
  const { content, content_updated_at } = withNote(row, note);
  return withText(withNote(row, { ...note, content: asInNote(row.content) }), content, content_updated_at);
}

const isPromoted = ({ state, layer }: MemoryEntry): boolean => state === 'pinned' && layer === 'pinned';
