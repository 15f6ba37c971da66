/*
 * Covers the parts of the analytics that need no database: the WHERE clause of a filter, the
 * health score, writing streaks and cumulative shares of tags. The functions get plain values, so
 * the expected results can be worked out by hand.
 */
import { expect, test, vi } from 'vitest';

import { type AnalyticsFilters, buildWhereClause, buildWhereClauseWith } from './filters';
import { computeHealthScore, type VaultMetrics } from './metrics';
import { withCumulativePercent } from './overview';
import { computeStreaks } from './streaks';

const EVERYTHING: AnalyticsFilters = { tags: [], folders: [], dateRange: 'all' };

test('a filter becomes conditions and parameters in the same order', () => {
  const filters: AnalyticsFilters = { tags: ['x'], folders: ["A'; --", 'B'], dateRange: '30d' };
  // The statement's own condition comes last and brings no placeholder, so the parameters still
  // match the question marks from left to right.
  const { where, params } = buildWhereClauseWith('word_count > 5', filters);
  expect(where).toBe(
    "WHERE created_at >= date('now', 'localtime', ?) AND folder IN (?, ?) AND " +
      'EXISTS (SELECT 1 FROM note_tags nt WHERE nt.path = notes.path AND nt.tag IN (?)) AND word_count > 5',
  );
  expect(params).toEqual(['-30 days', "A'; --", 'B', 'x']);
  expect(buildWhereClause(EVERYTHING)).toEqual({ where: '', params: [] });
  expect(buildWhereClauseWith('word_count > 5', EVERYTHING).where).toBe('WHERE word_count > 5');
});

test.each([
  ['an empty index', {}, 80],
  [
    'halves go up',
    { orphanRate: 25, brokenLinkCount: 5, totalNotes: 100, staleRate: 40, linkDensity: 1.5 },
    75,
  ],
  ['everything well linked', { totalNotes: 10, linkDensity: 7 }, 100],
  [
    'everything wrong',
    { orphanRate: 100, brokenLinkCount: 99, totalNotes: 10, staleRate: 100, linkDensity: 0 },
    0,
  ],
])('health score of %s', (_, known, score) => {
  const none = { orphanRate: 0, brokenLinkCount: 0, totalNotes: 0, staleRate: 0, linkDensity: 0 };
  // For "halves go up" the deductions are 7.5 for orphans, 1 for broken links, 12 for stale notes
  // and 5 for missing links, which leaves 74.5 and rounds to 75. An empty index loses only the 20
  // points for links.
  expect(computeHealthScore({ ...none, ...known } as VaultMetrics)).toBe(score);
});

test.each([
  [[], 0, 0],
  [[0, 1, 2, 5, 6, 7, 8], 3, 4],
  [[1, 2, 3], 3, 3],
  [[2, 3], 0, 2],
  [[0], 1, 1],
  [[-1, 0, 1], 2, 3], // a note from tomorrow, by a clock that is ahead
  [[3, 3, 4, 4], 0, 2],
])('writing %j days ago is a streak of %i, the longest of %i', (daysAgo, currentStreak, longestStreak) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const now = new Date(2026, 2, 31, 23, 30); // the clocks went forward two days before
  // The offsets stay between 0 and 8, so the March days run from 31 down to 23 and need no
  // padding.
  const dates = daysAgo.map((days) => `2026-${days < 0 ? '04-01' : `03-${31 - days}`}`);
  // A streak that ended yesterday still counts as current, as `[1, 2, 3]` shows; after a full day
  // without writing, as in `[2, 3]`, it is 0.
  expect(computeStreaks(dates, now)).toEqual({ currentStreak, longestStreak });
  vi.unstubAllEnvs();
});

test('tags add up to all uses', () => {
  const tags = [5, 3, 2].map((count) => ({ tag: `${count}`, count }));
  expect(withCumulativePercent(tags).map((tag) => tag.cumulativePercent)).toEqual([50, 80, 100]);
});
