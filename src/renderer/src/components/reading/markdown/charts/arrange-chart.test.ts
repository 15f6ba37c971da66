import { describe, expect, test } from 'vitest';

import { arrangeChart } from './arrange-chart';

const bars = { type: 'bar', name: 'Rain', data: [1, 2, 3] };
const axes = { xAxis: { type: 'category', data: ['May', 'June', 'July'] }, yAxis: { type: 'value' } };
const slices = ['Rent', 'Food', 'Car'].map((name, value) => ({ name, value }));

describe('in a chart 600 pixels wide', () => {
  test.each([
    [
      'title, legend and bars stand below each other',
      {
        title: { text: 'Rain', left: 'left', top: 'bottom' },
        legend: { bottom: 0, orient: 'vertical' },
        grid: { left: '3%', containLabel: true },
        ...axes,
        series: [bars],
      },
      {
        title: { text: 'Rain', top: 0, left: 'center' },
        legend: { top: 28, left: 'center' },
        grid: { top: 62, bottom: 0, left: 8, right: 16 },
      },
    ],
    [
      'a pie with names beside its slices needs no legend',
      { legend: {}, series: [{ type: 'pie', data: slices }] },
      { legend: { show: false }, series: [{ top: 0, bottom: 0 }] },
    ],
    [
      'a pie without them keeps it',
      { legend: {}, series: [{ type: 'pie', label: { show: false }, data: slices }] },
      { legend: { top: 0 }, series: [{ top: 22 }] },
    ],
    [
      'a total within a ring stays there',
      {
        title: { text: '600 €', left: 'center', top: 'center' },
        series: [{ type: 'pie', radius: ['50%', '70%'], label: { show: false }, data: slices }],
      },
      { title: { top: 138.3 }, series: [{ top: 0, center: ['50%', 150] }] },
    ],
    [
      'the scale of a heat map stands below it',
      { ...axes, visualMap: { top: 0, min: 0, max: 9 }, series: [{ type: 'heatmap', data: [[0, 0, 1]] }] },
      { visualMap: { bottom: 0, orient: 'horizontal' }, grid: { bottom: 36 } },
    ],
    [
      'a scale of many steps stands beside the lines',
      {
        ...axes,
        visualMap: { pieces: Array.from({ length: 6 }, (_, min) => ({ min, label: 'Unhealthy for some' })) },
        series: [{ type: 'line', data: [1, 2, 3] }],
      },
      { visualMap: { orient: 'vertical', right: 0 }, grid: { bottom: 0, right: expect.closeTo(191, 0) } },
    ],
    [
      'a slider beside the bars has room',
      { ...axes, dataZoom: [{ type: 'slider', orient: 'vertical', right: 0 }], series: [bars] },
      { grid: { right: 48 } },
    ],
    [
      'a network fills the chart, whatever forces its author has guessed',
      { series: [{ type: 'graph', layout: 'force', force: { repulsion: 1000 }, data: slices }] },
      { series: [{ force: { repulsion: 400, gravity: 0.2 } }] },
    ],
    [
      'a network keeps its legend',
      {
        legend: {},
        series: [{ type: 'graph', layout: 'force', categories: [{ name: 'Family' }], data: slices }],
      },
      { legend: { show: true, top: 0 } },
    ],
    [
      'a gauge leaves room for a title below its arc',
      {
        series: [{ type: 'gauge', title: { offsetCenter: [0, '95%'] }, data: [{ value: 68, name: 'Used' }] }],
      },
      { series: [{ center: [300, expect.closeTo(141, 0)], radius: expect.closeTo(141, 0) }] },
    ],
    [
      'half a ring stands in the middle',
      {
        series: [
          {
            type: 'pie',
            radius: ['40%', '80%'],
            startAngle: 180,
            endAngle: 360,
            label: { show: false },
            data: slices,
          },
        ],
      },
      {
        series: [
          { center: ['50%', expect.closeTo(291)], radius: [expect.closeTo(141), expect.closeTo(282)] },
        ],
      },
    ],
    [
      'the names at the ends of lines have room',
      {
        ...axes,
        series: [{ type: 'line', name: 'Anna Berger', endLabel: { show: true, formatter: '{a}' } }],
      },
      { grid: { right: expect.closeTo(95, 0) }, series: [{ labelLayout: { moveOverlap: 'shiftY' } }] },
    ],
    [
      'each bar of a shared table is named',
      {
        dataset: {
          source: [
            ['drink', '2026'],
            ['Matcha Latte', 43],
            ['Milk Tea', 83],
          ],
        },
        xAxis: { type: 'category' },
        yAxis: {},
        series: [{ type: 'bar' }],
      },
      { xAxis: [{ axisLabel: { interval: 0 } }] },
    ],
  ])('%s', (_, option, arranged) => expect(arrangeChart(option, 600)).toMatchObject(arranged));

  test.each([
    { title: [{ text: 'a' }, { text: 'b' }], ...axes, series: [bars] },
    { legend: [{}, {}], ...axes, series: [bars] },
    { grid: [{}, {}], ...axes, series: [bars] },
    { baseOption: { title: { text: 'a' } }, options: [] },
  ])('%j keeps its places', (option) => expect(arrangeChart(option, 600)).toBe(option));
});

test.each([
  ['all months are named, aslant where they are long', 500, 'January', 12, { rotate: 35, interval: 0 }],
  ['short ones stand straight', 500, 'Jan', 12, { rotate: 0, interval: 0 }],
  ['only some of many days are named', 500, '2026-01-31', 60, { rotate: 0, interval: 'auto' }],
  ['also in a wide chart', 800, '2026-01-31', 31, { rotate: 0, interval: 'auto' }],
  ['names of several words are wrapped', 500, 'Kitchen Studio Berger', 5, { rotate: 0, overflow: 'break' }],
])('%s', (_, width, name, count, axisLabel) => {
  const data = Array.from({ length: count }, () => name);
  const option = { xAxis: { data }, yAxis: {}, series: [bars] };
  expect(arrangeChart(option, width)).toMatchObject({ xAxis: [{ axisLabel }] });
});

test('a narrow axis of three years names the years, not their months', () => {
  const xAxis = { type: 'time' };
  expect(arrangeChart({ xAxis, yAxis: {}, series: [bars] }, 330)).toMatchObject({
    xAxis: [{ splitNumber: 3 }],
  });
});

test('where the texts of a pie have no room beside it, the legend has its numbers', () => {
  const pie = (name: string, x: string, value: number) => ({
    type: 'pie',
    name,
    center: [x, '50%'],
    label: { formatter: '{b}: {c} €\n{d}%' },
    data: [
      { name: 'Rent', value },
      { name: 'Food', value: 300 },
    ],
  });
  const [before, now] = [pie('2025', '25%', 900), pie('2026', '75%', 700)];
  const nameIn = (series: object[], width: number) => {
    const { legend } = arrangeChart({ series }, width) as {
      legend: { show: boolean; formatter?: (name: string) => string };
    };
    return legend.show && legend.formatter?.('Rent');
  };
  expect(nameIn([now], 600)).toBe(false);
  expect(nameIn([now], 250)).toBe('Rent 700 € 70%');
  expect(nameIn([before, now], 400)).toBe('Rent 900 € 75% · 700 € 70%');
});

test('long names beside bars are wrapped, and leave most of a narrow chart to them', () => {
  const option = {
    xAxis: {},
    yAxis: { data: ['Preparation of the annual general meeting', 'Tax'] },
    series: [bars],
  };
  expect(arrangeChart(option, 300)).toMatchObject({
    yAxis: [{ axisLabel: { width: 114, overflow: 'break' } }],
  });
});
