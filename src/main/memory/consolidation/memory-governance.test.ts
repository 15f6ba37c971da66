/*
 * Checks the rules of the nightly upkeep of memories, first one by one on entries built in place,
 * then together on a real database. The tables sit on both sides of each threshold, because some
 * comparisons include the limit and others do not. The last test repeats the run, as its outcome
 * must not change when the links of an earlier night are already stored.
 */
import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../../shared/default-settings';
import type { MemoryEntry } from '../../../shared/types/memory';
import { MS_PER_DAY } from '../search/memory-search';
import { closeMemoryDb, ensureMemoryDb, getMemoryEntry, insertMemoryEntry } from '../store/memory-db';
import { newMemoryEntry } from '../store/memory-entry-utils';
import { decidePromote, decideStale, resolveCategoryConflicts, runGovernance } from './memory-governance';

/**
 * Far enough from zero that a time of 1 means long unused. Zero itself would not do, since
 * decideStale reads it as no time at all.
 */
const NOW = 1000 * MS_PER_DAY;
const entry = (id: string, changes: Partial<MemoryEntry> = {}) =>
  newMemoryEntry({
    id,
    content: id,
    category: 'preference',
    source: 'agent',
    created_at: NOW,
    updated_at: NOW,
    ...changes,
  });

// With limits of 90 days and 0.5, exactly 90 days is long enough, but a score of exactly 0.5 is
// not low enough.
test.each<[daysAgo: number, score: number, state: MemoryEntry['state'], isStale: boolean]>([
  [90, 0.3, 'active', true],
  [89, 0.3, 'active', false],
  [100, 0.5, 'active', false],
  [100, 0.1, 'stale', true],
  [100, 0.1, 'pinned', false],
  [100, 0.1, 'archived', false],
])('used %i days ago, score %f, %s: stale is %j', (daysAgo, score, state, isStale) => {
  const usedAt = NOW - daysAgo * MS_PER_DAY;
  expect(decideStale(entry('a', { created_at: usedAt, score, state }), NOW, 90, 0.5)).toBe(isStale);
  // Created almost 1000 days before, so the row with 89 days passes only if the recall counts
  // before the creation.
  const recalled = entry('a', { created_at: 1, last_recalled_at: usedAt, score, state });
  expect(decideStale(recalled, NOW, 90, 0.5)).toBe(isStale);
});

// Both limits, 5 recalls and a score of 0.6, are inclusive. `fleeting` fails by its category
// alone.
test.each([
  ['preference', 5, 0.6, true],
  ['preference', 4, 0.9, false],
  ['todo', 9, 0.5, false],
  ['fleeting', 10, 0.9, false],
])('%s, recalled %i times, score %f: promoted is %j', (category, recall_count, score, isPromoted) => {
  expect(decidePromote(entry('a', { category, recall_count, score }), 5, 0.6)).toBe(isPromoted);
});

// The first pair differs in case and spacing, which the comparison evens out. The last pair is
// equal, but three characters are too few to compare.
test.each<[string, Partial<MemoryEntry>, Partial<MemoryEntry>, boolean]>([
  [
    'one text begins with the other',
    { content: '用户偏好 PNPM' },
    { content: '用户偏好  pnpm 与 turbo' },
    true,
  ],
  ['one comes from the other', { parent_id: 'new' }, {}, true],
  ['different texts', { content: '主题甲' }, { content: '主题乙截然不同' }, false],
  ['short texts', { content: 'tea' }, { content: 'tea' }, false],
])('%s: superseded is %j', (_, old, changes, isSuperseded) => {
  const entries = [entry('old', { updated_at: 1, ...old }), entry('new', { updated_at: 2, ...changes })];
  const groups = resolveCategoryConflicts(entries).map(({ winner, losers }) => [winner.id, losers.length]);
  expect(groups).toEqual(isSuperseded ? [['new', 1]] : []);
});

test('the newer statement wins again every night', () => {
  const db = ensureMemoryDb(makeVault(), null);
  insertMemoryEntry(db, entry('old', { content: 'Lives in Bonn', updated_at: 1, created_at: 1, score: 0.1 }));
  insertMemoryEntry(db, entry('new', { content: 'Lives in Bonn, Beuel', updated_at: 2 }));
  // The marks are returned and not stored, so `old` is still active the next night and is reported
  // again. Its `updated_at` has to stay at 1, or it could overtake the newer statement.
  for (const night of [1, 2, 3]) {
    const { governance, marked } = runGovernance(db, DEFAULT_MEMORY_SYSTEM_CONFIG, NOW + night * MS_PER_DAY);
    expect(governance).toEqual({ archived: 1, promoted: 0, conflictsMarked: 1 });
    expect(marked).toEqual([{ id: 'old', marks: { state: 'stale' } }]);
    expect(getMemoryEntry(db, 'old')).toMatchObject({ conflict_with: ['new'], updated_at: 1 });
    expect(getMemoryEntry(db, 'new')).toMatchObject({ conflict_with: null, updated_at: 2 });
  }
  closeMemoryDb();
});
