/*
 * Checks the pure helpers behind the dashboard at the values where their results change: units,
 * book comparisons, score bands, heat levels, averages and tooltip content.
 */
import { expect, test } from 'vitest';

import { heatLevels } from './charts/heat-levels';
import { movingAverage } from './charts/moving-average';
import { tooltipOf } from './charts/tooltip';
import { booksAnalogy, formatBytes } from './figures';
import { scoreLabel } from './health-score';

// The last row shows that GB is the largest unit: 3 * 1024 ** 4 bytes become 3072.0 GB.
test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [1075.2, '1.1 KB'], // 1.05, which no binary number is
  [5_242_880, '5.0 MB'],
  [3 * 1024 ** 4, '3072.0 GB'],
])('%d bytes are %s', (bytes, text) => expect(formatBytes(bytes)).toBe(text));

// 7,999 words are just under a tenth of a book and give no text; from 80,000 on, books replace the
// percentage.
test.each([
  [7_999, ''],
  [8_000, '~10% of a book'],
  [40_000, '~50% of a book'],
  [80_000, '~1.0 books'],
  [120_000, '~1.5 books'],
])('%i words are "%s"', (words, text) => expect(booksAnalogy(words, 'en')).toBe(text));

test.each([
  [80, 'Healthy'],
  [79, 'Fair'],
  [60, 'Fair'],
  [59, 'Needs Work'],
  [40, 'Needs Work'],
  [39, 'Critical'],
])('a score of %i is "%s"', (score, label) => expect(scoreLabel(score, 'en')).toBe(label));

// The bounds are listed as from and to of each level. A busiest day of 10 gives a quarter of 3 and
// a half of 5, hence 1-3, 4-5 and 6-10. No days count like a busiest day of 1.
test.each([
  [[10], [1, 3, 4, 5, 6, 10]],
  [[1], [1, 1, 2, 1, 2, 1]], // the upper levels hold nothing
  [[], [1, 1, 2, 1, 2, 1]],
])('heat levels of days with %j notes', (counts, bounds) => {
  const { low, middle, high } = heatLevels(counts.map((count) => ['2020-01-01', count]));
  expect([low, middle, high].flatMap(({ from, to }) => [from, to])).toEqual(bounds);
});

test('the legend of the heatmap names the days of each colour', () => {
  const texts = (most: number) => Object.values(heatLevels([['2020-01-01', most]])).map(({ text }) => text);
  expect([texts(44), texts(3)]).toEqual([
    ['1-11', '12-22', '23+'],
    ['1', '2', '3+'],
  ]);
});

test('the moving average begins with the fourth week, halves go up', () => {
  // The fifth value averages 200 to 500, so the first week has left the window.
  expect(movingAverage([100, 200, 300, 400, 500], 4)).toEqual([null, null, null, 250, 350]);
  expect(movingAverage([1, 2, 3, 4], 4)).toEqual([null, null, null, 3]);
});

test('a tooltip shows names as they are written, never as HTML', () => {
  const name = '<img src=x onerror="alert(1)">';
  // One line of each kind that tooltipOf accepts; textContent joins the rows without a break.
  const tooltip = tooltipOf({ strong: name }, `Folder: ${name}`, ['Avg Links: ', '2']);
  expect(tooltip.querySelector('img')).toBeNull();
  expect(tooltip.textContent).toBe(`${name}Folder: ${name}Avg Links: 2`);
});
