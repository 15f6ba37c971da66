import { expect, test } from 'vitest';

import { withoutMarkup } from './without-markup';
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
  expect(withoutMarkup(option)).toEqual({
    tooltip: [{ ...cover, ...drawn }],
    baseOption: { tooltip: { ...cover, renderMode: 'richText' } },
    toolbox: { feature: { dataView: { title, buttonColor: 'red' } } },
    xAxis: { axisLabel: { formatter: '<{value}>' } },
    yAxis: { name: 'function (x)', axisLabel: {} },
    series: [{ type: 'bar', data: [{ value: 1, tooltip: drawn }] }],
  });
});

test('the zoom changes in rounded steps and stays within its limits', () => {
  expect([1, 1.2, 2.9].map((scale) => zoomBy(scale, 0.2))).toEqual([1.2, 1.4, 3]);
  expect([1, 0.6].map((scale) => zoomBy(scale, -0.2))).toEqual([0.8, 0.5]);
});
