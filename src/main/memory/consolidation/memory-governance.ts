/*
 * Sorts out stored memories by age, score, recalls and overlap with others of their category. A
 * run reads all entries once, judges them by the limits in the settings and links superseded ones
 * to their winner in the database. Changes of state and layer are handed back as marks for the
 * caller to apply. The deciding functions take the time and limits as arguments and write nothing.
 */
import type { MemoryEntry } from '../../../shared/types/memory';
import type { MemorySystemConfig } from '../../../shared/types/settings';
import { MS_PER_DAY } from '../search/memory-search';
import { listMemoryEntries, setMemoryConflict, type MemoryDb } from '../store/memory-db';
import { groupByCategory } from '../store/memory-entry-utils';

export interface GovernanceReport {
  /** Number of memories marked as stale. */
  archived: number;
  promoted: number;
  /**
   * Counts the losers, not the groups, and counts them again in later runs although their link is
   * already stored.
   */
  conflictsMarked: number;
}

export interface ConflictGroup {
  winner: MemoryEntry;
  losers: MemoryEntry[];
}

const PROMOTABLE = ['preference', 'project', 'todo'];
/** Shorter texts are not compared, because they often start alike by chance. */
const MIN_COMPARED_CHARS = 4;

/** What changes of a memory, also in its note. */
export interface Mark {
  id: string;
  /**
   * Going stale changes the state alone; a promotion sets both.
   */
  marks: Partial<Pick<MemoryEntry, 'state' | 'layer'>>;
}

export interface Governed {
  governance: GovernanceReport;
  marked: Mark[];
}

/**
 * Decides which memories are stale, pinned or superseded by a newer one. Only the last is written here, because no note tells
 * it. Nothing is deleted.
 */
export function runGovernance(db: MemoryDb, { dream }: MemorySystemConfig, now: number): Governed {
  const entries = listMemoryEntries(db);
  const { archive, deep } = dream;
  const stale = entries.filter((entry) => decideStale(entry, now, archive.maxUnusedDays, archive.minScore));
  const promoted = entries.filter((entry) =>
    decidePromote(entry, deep.promoteRecallCount, deep.promoteScore),
  );
  // An archived memory can neither win nor lose. Stale and pinned ones still take part.
  const present = entries.filter(({ state }) => state !== 'archived');
  const conflicts = [...groupByCategory(present).values()].flatMap(resolveCategoryConflicts);

  // One transaction, so that a failure part of the way leaves none of the links behind.
  db.transaction(() => {
    for (const { winner, losers } of conflicts) {
      for (const { id } of losers) setMemoryConflict(db, id, [winner.id]);
    }
  }).immediate();
  const governance = {
    archived: stale.length,
    promoted: promoted.length,
    conflictsMarked: conflicts.reduce((count, { losers }) => count + losers.length, 0),
  };
  // Memories that are stale already are counted in the report but need no new mark. If `minScore`
  // lies above `promoteScore`, a memory can get both marks, and the pinned one comes later.
  const marked: Mark[] = [
    ...stale
      .filter(({ state }) => state !== 'stale')
      .map(({ id }) => ({ id, marks: { state: 'stale' as const } })),
    ...promoted.map(({ id }) => ({ id, marks: { state: 'pinned' as const, layer: 'pinned' } })),
  ];
  return { governance, marked };
}

export function decideStale(
  { state, score, last_recalled_at, created_at }: MemoryEntry,
  now: number,
  maxUnusedDays: number,
  minScore: number,
): boolean {
  // A memory that was never recalled is measured from its creation. Without either time it is not
  // stale, however low its score.
  const lastUsedAt = last_recalled_at ?? created_at;
  if (isSettled(state) || !lastUsedAt) return false;
  return (now - lastUsedAt) / MS_PER_DAY >= maxUnusedDays && score < minScore;
}

export const decidePromote = (
  { state, category, recall_count, score }: MemoryEntry,
  promoteRecallCount: number,
  promoteScore: number,
): boolean =>
  !isSettled(state) &&
  PROMOTABLE.includes(category) &&
  recall_count >= promoteRecallCount &&
  score >= promoteScore;

/**
 * Pinned and archived memories are left as they are by both decisions.
 */
const isSettled = (state: MemoryEntry['state']): boolean => state === 'pinned' || state === 'archived';

/** Finds the memories that the newest one of a category supersedes. */
export function resolveCategoryConflicts(entries: readonly MemoryEntry[]): ConflictGroup[] {
  if (entries.length < 2) return [];
  const newestFirst = entries.toSorted((a, b) => b.updated_at - a.updated_at);
  const ids = new Set(entries.map(({ id }) => id));
  // An earlier link counts only while the other memory is still among these entries. Once that one
  // is archived or in another category, the memory can win again.
  const isSuperseded = ({ id, conflict_with }: MemoryEntry) =>
    conflict_with?.some((other) => other !== id && ids.has(other));
  // The newest may itself be superseded, so an older entry can win over it. If all are superseded,
  // for example two that name each other, the newest wins.
  const winner = newestFirst.find((entry) => !isSuperseded(entry)) ?? newestFirst[0];
  if (!winner) return [];
  const text = comparable(winner.content);
  const losers = newestFirst.filter((entry) => entry !== winner && isRelated(entry, winner, text));
  return losers.length > 0 ? [{ winner, losers }] : [];
}

/**
 * Related means that one is the parent of the other, in either direction, or that one text begins
 * with the other: "Lives in Bonn" and "Lives in Bonn, Beuel" match. Only the winner is compared
 * with the rest, so a category gives at most one group.
 */
function isRelated(entry: MemoryEntry, winner: MemoryEntry, winnerText: string): boolean {
  if (entry.parent_id === winner.id || winner.parent_id === entry.id) return true;
  const text = comparable(entry.content);
  if (Math.min(text.length, winnerText.length) < MIN_COMPARED_CHARS) return false;
  return text.startsWith(winnerText) || winnerText.startsWith(text);
}

const comparable = (text: string): string => text.replace(/\s+/g, ' ').trim().toLowerCase();
