import { expect, test } from 'vitest';

import { buildTheme, channelsOf } from '../../../../lib/chart-theme';
import { paintForWindow } from './paint-for-window';

const dark = buildTheme(true, 'linear');

test('in a dark window a chart for a white page can be read', () => {
  const option = {
    backgroundColor: '#fff',
    title: { text: 'Rain', textStyle: { color: '#333', fontSize: 18 } },
    yAxis: { splitLine: { lineStyle: { color: '#eee', type: 'dashed' } } },
    toolbox: { feature: { saveAsImage: {} } },
    series: [
      { itemStyle: { color: '#f00', borderColor: '#fff' }, label: { show: true, color: '#333' }, data: [1] },
      { type: 'line', lineStyle: { color: '#ff6347' } },
    ],
  };
  expect(paintForWindow(option, dark)).toEqual({
    title: { text: 'Rain', textStyle: { fontSize: 18 } },
    yAxis: { splitLine: { lineStyle: { type: 'dashed' } } },
    toolbox: { feature: { saveAsImage: { backgroundColor: dark.cardBg } } },
    series: [
      { itemStyle: { color: '#f00', borderColor: dark.cardBg }, label: { show: true }, data: [1] },
      { type: 'line', lineStyle: { color: '#ff6347' }, label: {} },
    ],
  });
});

const DARK_GRAY = 'rgb(56, 59, 63)';

test.each([
  ['each step keeps its own color', ['#ebedf0', '#22c55e', '#ef4444'], [DARK_GRAY, '#22c55e', '#ef4444']],
  ['so do the colors of a mood', ['#fecaca', '#fde68a', '#22c55e'], ['#fecaca', '#fde68a', '#22c55e']],
  [
    'the lowest of one color is the darkest',
    ['#ebedf0', '#9be9a8', '#216e39'],
    [DARK_GRAY, 'rgb(49, 128, 64)', 'rgb(151, 228, 175)'],
  ],
  ['yellow stays yellow, and red stays red', ['#ffff00', '#ff0000'], ['rgb(255, 255, 0)', 'rgb(255, 0, 0)']],
])('in a scale of a dark window %s', (_, colors, painted) => {
  const pieces = colors.map((color, value) => ({ value, color }));
  const option = { visualMap: [{ inRange: { color: colors } }, { pieces: pieces.toReversed() }] };
  expect(paintForWindow(option, dark)).toEqual({
    visualMap: [
      { inRange: { color: painted } },
      { pieces: painted.map((color, value) => ({ value, color })).toReversed() },
    ],
  });
});

/** A goal with its ground, a marked holiday, a ring with a rest, and a gauge. */
const PALE = {
  color: ['#f8fafc', '#fde68a'],
  visualMap: [{ inRange: { color: ['#ffffff', '#1e40af'] } }],
  series: [
    { type: 'bar', backgroundStyle: { color: '#f1f5f9' }, markArea: { itemStyle: { color: '#fef3c7' } } },
    {
      type: 'pie',
      data: [{ itemStyle: { color: '#3b82f6', borderColor: '#333' } }, { itemStyle: { color: '#e5e7eb' } }],
    },
    { type: 'gauge', axisLine: { lineStyle: { color: [[1, '#e5e7eb']] } } },
  ],
};

test('a light window keeps all colors of the data, and in a dark one the pale ones do not shine', () => {
  expect(paintForWindow(PALE, buildTheme(false, 'linear'))).toMatchObject(PALE);
  const gray = 'rgb(60, 63, 68)';
  expect(paintForWindow(PALE, dark)).toMatchObject({
    series: [
      {
        backgroundStyle: { color: 'rgba(241, 245, 249, 0.2)' },
        markArea: { itemStyle: { color: 'rgba(254, 243, 199, 0.2)' } },
      },
      { data: [{ itemStyle: { color: '#3b82f6' } }, { itemStyle: { color: gray } }] },
      { axisLine: { lineStyle: { color: [[1, gray]] } } },
    ],
  });
});

test.each([
  ['a budget and what was spent', ['#334155', '#0a84ff']],
  ['two shades of slate', ['#334155', '#94a3b8']],
  ['two colors of the night', ['#0f172a', '#334155']],
  ['the games that black and white have won', ['#333333', '#f0f0f0']],
])('%s can be told from a dark card and from each other', (_, colors) => {
  const theme = buildTheme(true, 'cupertino');
  const { color } = paintForWindow({ color: colors }, theme) as { color: string[] };
  const read = (text: string) => (text.startsWith('#') ? channelsOf(text) : text.match(/\d+/g)!.map(Number));
  const [card, one, other] = [theme.cardBg, ...color].map(read);
  const differenceOf = (a: number[], b: number[]) => Math.hypot(...a.map((part, at) => part - b[at]!));
  expect(differenceOf(card!, one!)).toBeGreaterThan(60);
  expect(differenceOf(card!, other!)).toBeGreaterThan(60);
  expect(differenceOf(one!, other!)).toBeGreaterThan(60);
  if (colors[1] === '#f0f0f0') expect(color[1]).toBe('#f0f0f0');
});

test('a chart with a timeline and one of boxes have the colors of the window, too', () => {
  const theme = buildTheme(true, 'linear');
  const boxes = { title: { textStyle: { color: '#333' } }, series: [{ type: 'boxplot', data: [] }] };
  const option = { baseOption: boxes, options: [{ backgroundColor: '#fff' }] };
  const itemStyle = { color: `${theme.palette[0]}40`, borderColor: theme.palette[0] };
  expect(paintForWindow(option, theme)).toEqual({
    baseOption: { title: { textStyle: {} }, series: [{ type: 'boxplot', data: [], itemStyle, label: {} }] },
    options: [{}],
  });
});
