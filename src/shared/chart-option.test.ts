import { expect, test } from 'vitest';

import { validateChartOption } from './chart-option';

const drawn = (data: unknown[], more: object = {}) => {
  const series = [{ type: 'bar', data, ...more }];
  const result = validateChartOption(JSON.stringify({ xAxis: { data: ['1', '2'] }, yAxis: {}, series }));
  return result.valid ? (result.option.series as typeof series)[0]!.data : result.errors[0];
};

test.each([
  [
    ['1,200', '980.5', 3, null],
    [1200, '980.5', 3, null],
  ],
  [
    ['900 €', '1,200 €', 'n/a'],
    [900, 1200, undefined],
  ],
  [
    [{ name: 'a', value: '$5' }, ['1', '$1,234,567']],
    [{ name: 'a', value: 5 }, ['1', 1234567]],
  ],
  [
    ['-5%', '+3%', '−1.5 %'],
    [-5, 3, -1.5],
  ],
  [
    ['-$1,300', '$200'],
    [-1300, 200],
  ],
  // One cannot tell, but the rest can be drawn.
  [
    ['1.200 €', 5],
    ['1.200 €', 5],
  ],
  [
    ['1,200', '0,750', 5],
    ['1,200', '0,750', 5],
  ],
  [
    ['10 €', '5 %', 5],
    ['10 €', '5 %', 5],
  ],
])('the window draws the values %j as %j', (data, numbers) => expect(drawn(data)).toEqual(numbers));

test('the window says why a chart without any number is empty', () => {
  expect(drawn(['5 GB', '1.200 €'])).toContain('series[0].data[0] is "5 GB", which is no number');
  expect(drawn([])).toEqual([]);
});
