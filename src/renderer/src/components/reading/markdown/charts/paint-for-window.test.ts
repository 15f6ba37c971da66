/*
 * Checks how `paintForWindow` recolors a chart's options for dark and light windows. Some tests
 * compare whole options or parts of them with exact colors, using one theme. Others cannot name an
 * exact result, because they run through five dark themes, so they measure the painted colors
 * against the theme's card with `contrastOf`, or against each other. The options are plain objects
 * with only the fields that a case needs, and the tests depend on no order among themselves.
 */
import { color as css } from 'echarts/core';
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
  // The colors of the background and the texts are gone, while sizes and line types stay. The
  // white border takes the card's color, as it stands for the page. The second series gains an
  // `itemStyle` copied from its line, and an empty `label`, which is added even to a series that
  // had none.
  expect(paintForWindow(option, dark)).toEqual({
    title: { text: 'Rain', textStyle: { fontSize: 18 } },
    yAxis: { splitLine: { lineStyle: { type: 'dashed' } } },
    toolbox: { feature: { saveAsImage: { backgroundColor: dark.cardBg } } },
    series: [
      { itemStyle: { color: '#f00', borderColor: dark.cardBg }, label: { show: true }, data: [1] },
      { type: 'line', lineStyle: { color: '#ff6347' }, itemStyle: { color: '#ff6347' }, label: {} },
    ],
  });
});

const VIOLET_TO_YELLOW = ['#440154', '#21918c', '#fde725'];
const BLUE_TO_RED = ['#313695', '#74add1', '#e0f3f8', '#ffffbf', '#fdae61', '#a50026'];

// Each row has a title, the colors from the lowest step to the highest, and the exact result.
// Where the colors are shades of one, light and dark trade places: the pale `#ebedf0` becomes the
// dark `#393c40`, and the dark green a light one. With several hues only single steps change, as
// in the first row, where the gray gets dark and green and red stay.
test.each([
  ['each step keeps its own color', ['#ebedf0', '#22c55e', '#ef4444'], ['#35383c', '#22c55e', '#ef4444']],
  ['so do the colors of a mood', ['#fecaca', '#fde68a', '#22c55e'], ['#fecaca', '#fde68a', '#22c55e']],
  [
    'the lowest of one color is the darkest',
    ['#ebedf0', '#9be9a8', '#216e39'],
    ['#393c40', '#337d40', '#a7e5ba'],
  ],
  ['one that begins with the darkest stays', VIOLET_TO_YELLOW, VIOLET_TO_YELLOW],
  ['one from blue over yellow to red stays', BLUE_TO_RED, BLUE_TO_RED],
  ['yellow stays yellow, and red stays red', ['#ffff00', '#ff0000'], ['#ffff04', '#ff2222']],
])('in a scale of a dark window %s', (_, colors, painted) => {
  const pieces = colors.map((color, value) => ({ value, color }));
  // The same colors come in both forms, as a range and as pieces. The pieces are given from the
  // highest to the lowest, so they pass only if the painter sorts them by value before it judges
  // the scale, and still returns them in the order given.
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
  // `toMatchObject` allows for what is added even in a light window, such as a `label` for each
  // series.
  expect(paintForWindow(PALE, buildTheme(false, 'linear'))).toMatchObject(PALE);
  const gray = '#383b40';
  // Grounds behind the data keep their hue and become mostly transparent, whereas the pale rest of
  // the ring and of the gauge turns into an opaque dark gray. The blue slice is left as it is.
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

const DARK = (['reredorid', 'cupertino', 'gruvbox', 'aurora', 'linear'] as const).map((name) =>
  buildTheme(true, name),
);
/** How well one can be seen on the other, from 1 to 21. */
function contrastOf(...colors: [string, string]): number {
  // Channels are weighted by how bright they look, and 0.05 is added to each sum: white gives 1.05
  // and black 0.05, hence at most 21. Sorting makes the order of the arguments irrelevant. Alpha
  // is cut off, so a translucent color counts as opaque.
  const [dim, bright] = colors
    .map((color) =>
      css
        .parse(color)!
        .slice(0, 3)
        .map((channel, at) => [0.2126, 0.7152, 0.0722][at]! * (channel / 255) ** 2.2)
        .reduce((sum, part) => sum + part, 0.05),
    )
    .toSorted((one, other) => one - other);
  return bright! / dim!;
}

/**
 * The white dots and the red mark must not affect how the lines are judged: the color of a line
 * goes before that of its dots, and mark lines are left out. The name "Black Friday" used below
 * must not count as a thing that is black, either.
 */
const line = { type: 'line', itemStyle: { color: '#fff' }, markLine: { lineStyle: { color: 'red' } } };

test.each([
  ['a black line and a dashed plan', ['rgb(0 0 0)', '#aaa']],
  ['the lines of three years', ['#0f172a', 'slategray', '#cbd5e1']],
  ['a black line, a green goal and the year before', ['#000', '#4caf50', '#bdbdbd']],
])('%s can be seen in every dark window, and the first stays the strongest', (_, colors) => {
  for (const theme of DARK) {
    const option = {
      series: colors.map((color) => ({ ...line, name: 'Black Friday', lineStyle: { color } })),
    };
    const { series } = paintForWindow(option, theme) as typeof option;
    const contrasts = series.map(({ lineStyle }) => contrastOf(lineStyle.color, theme.cardBg));
    expect(Math.min(...contrasts)).toBeGreaterThan(1.4);
    // `toSorted` returns a copy. Sorting in place would compare the list with itself, and the test
    // could not fail.
    expect(contrasts).toEqual(contrasts.toSorted((one, other) => other - one));
  }
});

test.each([
  ['a line before its range', [{ type: 'line' }, { type: 'line', stack: 'range', areaStyle: {} }]],
  ['a radar', [{ type: 'radar' }]],
])('in a dark window the black of %s stays stronger than the gray', (_, series) => {
  for (const theme of DARK) {
    const { color } = paintForWindow({ color: ['#333', '#999'], series }, theme) as { color: string[] };
    const [black, gray] = color.map((one) => contrastOf(one, theme.cardBg));
    expect(black).toBeGreaterThan(gray! * 1.5);
  }
});

// The colors go from dark to light. Type and name are optional, and decide with the colors whether
// the chart counts as lines, areas or things: a pure white, or a name such as "Black", makes it
// things even when it is drawn as lines.
test.each([
  ['medals', ['#cd7f32', 'silver', 'gold']],
  ['chocolate', ['#1e0f08', '#3d1c02', '#7b3f00', '#fff8dc']],
  ['coffee', ['hsl(20, 49%, 15%)', '#6f4e37', '#c8a27c']],
  ['coffee and milk', ['#3e2723', '#f5f5f5']],
  ['cars', ['#1f2937', '#9ca3af', '#f3f4f6'], 'bar', 'White'],
  ['blue', ['midnightblue', 'rgb(30, 64, 175)', '#2563eb', '#93c5fd']],
  ['coal, sun and snow as lines', ['rgb( 51, 51, 51 )', '#f59e0b', '#fff'], 'line'],
  ['a game as lines', ['#000', '#bbb'], 'line', 'Black'],
])(
  'the colors of %s can be seen in every dark window, and stay in their order',
  (_, colors, type = 'bar', name = '') => {
    for (const theme of DARK) {
      const { color } = paintForWindow({ color: colors, series: [{ type, name }] }, theme) as {
        color: string[];
      };
      const contrasts = color.map((one) => contrastOf(one, theme.cardBg));
      expect(contrasts[0]).toBeGreaterThan(2.2);
      // `at` counts from the second color on, so `contrasts[at]` is the one before. Each must
      // stand out at least 5% more than its predecessor: after 2.2 the next needs more than 2.31.
      for (const [at, contrast] of contrasts.slice(1).entries())
        expect(contrast).toBeGreaterThan(contrasts[at]! * 1.05);
    }
  },
);

test.each([
  ['#1e3a8a', '#e5e7eb'],
  ['#2e7d32', '#f5f5f5'],
  ['#14532d', 'lightgray'],
  ['#111827', '#e5e7eb'],
  ['#333', '#eee'],
])('in a dark window a ring shows what is done (%s) rather than the rest (%s)', (...colors) => {
  for (const theme of DARK) {
    const { color } = paintForWindow({ color: colors }, theme) as { color: string[] };
    const [done, rest] = color.map((one) => contrastOf(one, theme.cardBg));
    expect(rest).toBeGreaterThan(1.4);
    // On a white page the dark color is the strong one, so the order of brightness has to turn
    // here, unlike in the test before.
    expect(done).toBeGreaterThan(rest! * 1.2);
  }
});

test.each([
  ['of a theme', ['#1e3a8a', '#60a5fa', '#a3b4f0']],
  ['of sleep', ['#1a237e', '#5c6bc0', '#9fa8da']],
  ['of expenses', ['#1f2937', '#4b5563', '#9ca3af']],
  ['of parties', ['#000000', '#808080', '#e3000f']],
])('dark colors %s can be told apart in a dark window', (_, colors) => {
  for (const theme of DARK) {
    const { color } = paintForWindow({ color: colors }, theme) as { color: string[] };
    const channels = color.map(channelsOf);
    // Each pair is compared once, by its distance across the channels. Contrast would not do,
    // since two different hues can be equally bright.
    for (const [at, one] of channels.entries())
      for (const other of channels.slice(0, at))
        expect(Math.hypot(...one.map((channel, part) => channel - other[part]!))).toBeGreaterThan(60);
  }
});

test('numbers can be read at both ends of a scale around zero, which are its strongest colors', () => {
  for (const theme of DARK) {
    const scale = { inRange: { color: ['#313695', '#ffffff', '#a50026'] } };
    // A single scale goes in and a list comes out, hence the cast to an array.
    const painted = paintForWindow({ visualMap: scale }, theme) as { visualMap: (typeof scale)[] };
    const [least, zero, most] = painted.visualMap[0]!.inRange.color;
    const NUMBER = '#333333'; // of the library, on light cells
    for (const end of [least!, most!]) {
      expect(contrastOf(end, NUMBER)).toBeGreaterThan(4.5);
      expect(contrastOf(end, theme.cardBg)).toBeGreaterThan(2 * contrastOf(zero!, theme.cardBg));
    }
  }
});

test('a chart with a timeline and one of boxes have the colors of the window, too', () => {
  const theme = buildTheme(true, 'linear');
  const boxes = { title: { textStyle: { color: '#333' } }, series: [{ type: 'boxplot', data: [] }] };
  const option = { baseOption: boxes, options: [{ backgroundColor: '#fff' }] };
  // The boxes have no color of their own, so the first series gets the first of the palette. The
  // appended `40` is a hexadecimal alpha, 64 of 255, or about a quarter.
  const itemStyle = { color: `${theme.palette[0]}40`, borderColor: theme.palette[0] };
  expect(paintForWindow(option, theme)).toEqual({
    baseOption: { title: { textStyle: {} }, series: [{ type: 'boxplot', data: [], itemStyle, label: {} }] },
    options: [{}],
  });
});
