import { expect, test } from 'vitest';

import { buildTheme } from '../../../../lib/chart-theme';
import { ganttLook, mendGantt } from './gantt';
import { drawDiagram } from './mermaid';
import { sanitizeOption } from './sanitize-option';
import { zoomBy } from './zoom';

test('a chart keeps its texts, but can bring no HTML and no program of its own', () => {
  const cover = { appendTo: 'body', extraCssText: 'position:fixed;inset:0', renderMode: 'html' };
  const written = { formatter: '{b}<br/><b>{c}</b> 1 < 2 <<x>img onerror=x>', ...cover };
  const option = {
    tooltip: [written],
    baseOption: { tooltip: { renderMode: 'auto' } },
    toolbox: { feature: { dataView: { title: '<img onerror=x>' }, restore: {} } },
    xAxis: { axisLabel: { formatter: '<{value}>' } },
    yAxis: { name: 'function (x)', axisLabel: { formatter: 'function (v) { return v; }' } },
    series: [{ type: 'bar', data: [{ value: 1, tooltip: written }] }],
  };
  const drawn = { ...cover, formatter: '{b}\n{c} 1 < 2 <img onerror=x>', renderMode: 'richText' };
  expect(sanitizeOption(option)).toEqual({
    tooltip: [drawn],
    baseOption: { tooltip: { renderMode: 'richText' } },
    toolbox: { feature: { restore: {} } },
    xAxis: { axisLabel: { formatter: '<{value}>' } },
    yAxis: { name: 'function (x)', axisLabel: {} },
    series: [{ type: 'bar', data: [{ value: 1, tooltip: drawn }] }],
  });
});

test('no animation of a chart goes on for ever by itself', () => {
  const effect = { show: true, symbolSize: 3 };
  const option = {
    animationDuration: 1e9,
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
