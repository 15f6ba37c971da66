/*
 * Pins down how validateChartOption treats values that are no numbers: by default one readable
 * item is enough, in strict mode a single bad one fails the chart.
 */
import { expect, test } from 'vitest';

import { validateChartOption } from './chart-option';

const check = (data: unknown[]) => {
  const option = { xAxis: { data: ['1', '2'] }, yAxis: {}, series: [{ type: 'bar', data }] };
  const result = validateChartOption(JSON.stringify(option));
  return result.valid ? 'drawn' : result.errors[0];
};

test('the window draws what it can, and says why a chart without any number would be empty', () => {
  expect(check([900, '1,200 €', 'n/a'])).toBe('drawn');
  expect(check([])).toBe('drawn');
  expect(check(['5 GB', '1.200 €'])).toContain('series[0].data[0] is "5 GB", which is no number');
});

// A scatter has two axes, so its third column may be a name; a heatmap counts that column as a
// value.
test.each([
  ['scatter', [1, 2, 'Oslo'], true],
  ['scatter', [1, '2 €', 'Oslo'], false],
  ['heatmap', [1, 2, '5 GB'], false],
])('a %s may name a point behind its numbers: %j', (type, point, valid) => {
  const option = { xAxis: {}, yAxis: {}, series: [{ type, data: [point] }] };
  expect(validateChartOption(JSON.stringify(option), { isStrict: true }).valid).toBe(valid);
});
