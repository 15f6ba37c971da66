import { expect, test } from 'vitest';

import { buildTheme } from '../../../../lib/chart-theme';
import { writeForReader } from './for-reader';
import { ganttLook, mendGantt } from './gantt';
import { drawDiagram } from './mermaid';
import { sanitizeOption } from './sanitize-option';
import { zoomBy } from './zoom';

test('a chart keeps its texts, but can bring no HTML and no program of its own', () => {
  const written = '{b}<br/><b>{c}</b> <span style="x">a</span> 1 < 2 <<x>img onerror=x>';
  const cover = { appendTo: 'body', extraCssText: 'position:fixed;inset:0', renderMode: 'html' };
  const option = {
    tooltip: [{ formatter: written, ...cover }],
    baseOption: { tooltip: { ...cover, renderMode: 'auto' } },
    toolbox: { feature: { dataView: { title: written, buttonColor: 'red;position:fixed;inset:0' } } },
    xAxis: { axisLabel: { formatter: '<{value}>' } },
    yAxis: { name: 'function (x)', axisLabel: { formatter: 'function (v) { return v; }' } },
    series: [{ type: 'bar', data: [{ value: 1, tooltip: { formatter: written } }] }],
  };
  const title = '{b}<br/><b>{c}</b> a 1 &lt; 2 &lt;img onerror=x>';
  const drawn = { formatter: '{b}\n{c} a 1 < 2 <img onerror=x>', renderMode: 'richText' };
  expect(sanitizeOption(option)).toEqual({
    tooltip: [{ ...cover, ...drawn }],
    baseOption: { tooltip: { ...cover, renderMode: 'richText' } },
    toolbox: { feature: { dataView: { title, buttonColor: 'red' } } },
    xAxis: { axisLabel: { formatter: '<{value}>' } },
    yAxis: { name: 'function (x)', axisLabel: {} },
    series: [{ type: 'bar', data: [{ value: 1, tooltip: drawn }] }],
  });
});

test('no animation of a chart goes on for ever by itself', () => {
  const effect = { show: true, symbolSize: 3 };
  const option = {
    baseOption: { timeline: { autoPlay: true, data: ['2026', '2027'] } },
    graphic: [{ type: 'text', keyframeAnimation: [{ duration: 900, loop: true }] }],
    series: [{ type: 'effectScatter' }, { type: 'lines', effect }, { type: 'scatter' }],
  };
  expect(sanitizeOption(option)).toEqual({
    baseOption: { timeline: { autoPlay: false, data: ['2026', '2027'] } },
    graphic: [{ type: 'text', keyframeAnimation: [{ duration: 900, loop: false }] }],
    series: [
      { type: 'effectScatter', showEffectOn: 'emphasis' },
      { type: 'lines', effect: { ...effect, loop: false } },
      { type: 'scatter' },
    ],
  });
});

test('the zoom changes in rounded steps and stays within its limits', () => {
  expect([1, 1.2, 2.9].map((scale) => zoomBy(scale, 0.2))).toEqual([1.2, 1.4, 3]);
  expect([1, 0.6].map((scale) => zoomBy(scale, -0.2))).toEqual([0.8, 0.5]);
});

test.each([
  ['en', '1.438B', '34,000'],
  ['zh', '14.38亿', '34,000'],
] as const)('numbers in a chart are short and legible: %s', (language, long, short) => {
  const bars = { type: 'bar', label: { show: true }, data: [1438069596, 34000] };
  const chart = writeForReader({ xAxis: {}, yAxis: { data: ['a', 'b'] }, series: [bars] }, language);
  const { xAxis, series } = chart as {
    xAxis: { axisLabel: { formatter: (value: number) => string } }[];
    series: { label: { formatter: (item: { value: number }) => string } }[];
  };
  expect(xAxis[0]!.axisLabel.formatter(1438069596)).toBe(long);
  expect(bars.data.map((value) => series[0]!.label.formatter({ value }))).toEqual([long, short]);
});

test('years on an axis of numbers have no commas, and other numbers and the lengths of bars stay', () => {
  const labelOf = (type: string, places: number[]) => {
    const series = [{ type, data: places.map((place, index) => [place, index]) }];
    const { xAxis } = writeForReader({ xAxis: {}, yAxis: {}, series }, 'en') as {
      xAxis: { scale?: boolean; axisLabel?: { formatter: (value: number) => string } }[];
    };
    return [xAxis[0]!.axisLabel?.formatter(2015), xAxis[0]!.scale];
  };
  expect(labelOf('line', [2015, 2026])).toEqual(['2015', true]);
  expect(labelOf('bar', [1950, 2015])).toEqual(['2015', false]);
  expect(labelOf('scatter', [2015, 60000])).toEqual([undefined, undefined]);
});

test('in a narrow Gantt chart the names stand above their bars, and none leaves it', async () => {
  const { default: mermaid } = await import('mermaid');
  const code = `gantt
    dateFormat YYYY-MM-DD
    section Works
    Tear out the old kitchen :2026-02-02, 3d
    Build in the new kitchen :2026-02-20, 4d`;
  const look = ganttLook(code, 342);
  const { svg, width } = mendGantt(await mermaid.render('narrow', code, { config: { gantt: look } }), look);
  const numbers = (pattern: RegExp) => [...svg.matchAll(pattern)].map((match) => match.slice(1).map(Number));
  const bars = numbers(/<rect class="task [^>]* x="([\d.]+)" y="([\d.]+)"/g);
  const names = numbers(/<text class="taskText[^>]* x="([\d.]+)" y="([\d.]+)"/g);
  expect(width).toBe(342);
  expect(names.map(([, y]) => y)).toEqual(bars.map(([, y]) => y! - 5));
  expect(names[0]![0]).toBe(bars[0]![0]);
  expect(names[1]![0]).toBeLessThan(bars[1]![0]!);
});

test('in a dark window the black arrows of a diagram are light, and a box with a ground of its own stays', async () => {
  const code =
    'flowchart LR\n  A --> B\n  linkStyle 0 stroke:black\n  style A stroke:#fff\n  style B fill:#eee,stroke:#111';
  const draw = (isDark: boolean) => drawDiagram('boxes', code, buildTheme(isDark, 'linear'), 600);
  const strokesOf = (svg: string) =>
    [...svg.matchAll(/ stroke="(#\w+|black)"/g)].map(([, color]) => color!).toSorted();
  expect(strokesOf(await draw(false))).toEqual(['#111', '#fff', 'black']);
  expect(strokesOf(await draw(true))).toEqual(['#111', '#fff', '#ffffff']);
});
