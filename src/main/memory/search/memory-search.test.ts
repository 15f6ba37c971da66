/*
 * Checks the fused scores, their decay, the threshold and the limit on results, and then the
 * preparation of a full-text query.
 */
import { expect, test } from 'vitest';

import { escapeFtsQuery, truncateFtsQuery } from '../store/fts-query';
import { DEFAULT_FUSE_OPTS, fuseAndRank, MS_PER_DAY } from './memory-search';

const opts = { ...DEFAULT_FUSE_OPTS, minScore: 0.35, now: 100 * MS_PER_DAY };
const vectors = (...distances: number[]) =>
  distances.map((distance, index) => ({ entryId: 'abcdefgh'.charAt(index), distance }));
const texts = [
  { entryId: 'a', score: -5 },
  { entryId: 'b', score: -1 },
];
const rank = (...args: Parameters<typeof fuseAndRank>) =>
  fuseAndRank(...args).map(({ entryId, score }) => `${entryId} ${score.toFixed(3)}`);

test('both searches count, and what was recalled long ago fades', () => {
  const recalled = (daysAgo: number) => new Map([['a', { lastRecalledAt: opts.now - daysAgo * MS_PER_DAY }]]);
  // For `a`: 0.7 × 0.9 + 0.3 × 1 = 0.93. The worst text match adds 0, so `b` has 0.7 × 0.5 = 0.35,
  // which just meets the minimum.
  expect(rank(vectors(0.1, 0.5), texts, new Map(), opts)).toEqual(['a 0.930', 'b 0.350']);
  expect(rank(vectors(0.1, 0.5), texts, recalled(10), opts)).toEqual(['a 0.738', 'b 0.350']);
  // Two half-lives leave a quarter of 0.93, about 0.233, which is below the minimum.
  expect(rank(vectors(0.1, 0.5), texts, recalled(60), opts)).toEqual(['b 0.350']);
  expect(rank([], texts, new Map(), opts)).toEqual([]);
  // A single text hit is both best and worst, and counts as a full match.
  expect(rank([], texts.slice(1), new Map(), { ...opts, minScore: 0.3 })).toEqual(['b 0.300']);
  expect(rank(vectors(0.3, 0.1, 0.2, 0.4), [], new Map(), { ...opts, maxResults: 3 })).toEqual([
    'b 0.630',
    'c 0.560',
    'a 0.490',
  ]);
});

test('a query is cut and quoted, so that nothing in it is an operator', () => {
  expect(truncateFtsQuery('x'.repeat(600))).toHaveLength(500);
  expect(escapeFtsQuery('a"b NOT content:c-d*')).toBe('"a""b NOT content:c-d*"');
});
