/*
 * Checks how arrangeChart moves the parts of a chart, and when it leaves them alone. The first
 * table compares with toMatchObject, so each case names just the fields it is about and others may
 * be present. The second compares the whole option, so that an added or moved field fails.
 */
import { expect, test } from 'vitest';

import { arrangeChart } from './arrange-chart';

/**
 * The x axis has data and no type, so it counts as an axis of names.
 */
const axes = { xAxis: { data: ['May', 'June'] }, yAxis: {} };
const bars = { type: 'bar', name: 'Rain', data: [1, 2] };
/**
 * Its center and radius are off the middle on purpose: the cases below show when they are replaced
 * and when they are kept.
 */
const pie = {
  type: 'pie',
  center: ['30%', '70%'],
  radius: ['20%', '40%'],
  data: [{ name: 'Rent', value: 1 }],
};

// The numbers follow from stacking at the bottom: a legend lies 4 above the edge and takes 32, so
// the grid or pie above it gets bottom 32. The ring keeps its proportion: 20% to 40% becomes 34%
// to 68%, half as wide inside as outside. An x axis has scale true, and so need not begin with 0,
// unless a y axis has names or dates. An empty object in an expected list accepts any part, but
// the length of the list still counts.
test.each([
  [
    'the title stands above the chart, the legend below its bars',
    {
      title: { text: 'Rain', subtext: 'in mm', top: 'bottom' },
      legend: { top: 0, orient: 'vertical' },
      grid: { left: '30%', containLabel: true },
      ...axes,
      series: [bars],
    },
    {
      title: 'Rain',
      subtitle: 'in mm',
      option: {
        legend: [{ bottom: 4, orient: 'horizontal' }],
        grid: { left: 8, bottom: 32 },
        series: [bars],
      },
    },
  ],
  [
    'the axis below bars over years begins with the first one',
    { xAxis: {}, yAxis: {}, series: [{ type: 'bar', data: [[2020, 1]] }] },
    { option: { xAxis: [{ scale: true }] } },
  ],
  [
    'beside names it begins with 0, also below points',
    { xAxis: {}, yAxis: { data: ['Ann'] }, series: [{ type: 'scatter', data: [88] }] },
    { option: { xAxis: [{ scale: false }] } },
  ],
  [
    'beside dates it begins with 0',
    { xAxis: {}, yAxis: { type: 'time' }, series: [{ type: 'line', data: [[88, '2026-05-01']] }] },
    { option: { xAxis: [{ scale: false }] } },
  ],
  [
    'a ring fills the chart, and stays as thick as it was',
    { legend: {}, series: [pie] },
    { option: { series: [{ center: ['50%', '50%'], radius: ['34%', '68%'], bottom: 32 }] } },
  ],
  [
    'a zero has no room in a stack',
    { ...axes, series: [{ type: 'bar', stack: 'all', label: { show: true }, data: [0, 2] }] },
    { option: { series: [{ data: [{ value: 0, label: { show: false } }, 2] }] } },
  ],
  [
    'two pies keep their places above the legend',
    { legend: {}, series: [pie, pie] },
    { option: { series: [{ center: ['30%', '70%'], radius: ['20%', '40%'], bottom: 32 }, {}] } },
  ],
  [
    'long names stand aslant',
    {
      xAxis: {
        data: [
          'Kitchen Studio Berger',
          'Carpenter Huber (solid oak)',
          'Outlet',
          'The shop around the corner',
        ],
      },
    },
    { option: { xAxis: [{ axisLabel: { rotate: 30, interval: 0 } }] } },
  ],
  [
    'of many days the library names some',
    { xAxis: { data: Array.from({ length: 31 }, (_, day) => `2026-01-${day + 1}`) } },
    { option: { xAxis: [{ data: expect.anything() }] } },
  ],
])('%s', (_, option, arranged) => expect(arrangeChart(option)).toMatchObject(arranged));

// Two legends, two grids or a graphic each count as placed by hand, so even the legend's top
// survives. None has a title, which would be taken out of the option.
test.each([
  { legend: [{ top: 0 }, { top: 20 }], ...axes, series: [bars] },
  { grid: [{ top: 0 }, { top: '50%' }], ...axes, series: [bars] },
  { graphic: [{ type: 'text', left: 'center' }], legend: { top: 0 }, series: [pie] },
])('%j keeps its places', (option) => expect(arrangeChart(option).option).toEqual(option));
