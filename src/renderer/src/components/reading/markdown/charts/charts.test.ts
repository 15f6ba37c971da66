/*
 * Checks what sanitizeOption takes out of a chart's option or changes in it, and how zoomBy rounds
 * and limits a zoom. The options are nested in lists, baseOption and single data items, because
 * the rules have to reach those places, too.
 */
import { expect, test } from 'vitest';

import { sanitizeOption } from './sanitize-option';
import { zoomBy } from './zoom';

test('a chart keeps its texts, but can bring no HTML and no program of its own', () => {
  const cover = { appendTo: 'body', extraCssText: 'position:fixed;inset:0', renderMode: 'html' };
  // Removing the inner tag joins the rest into a new one, which the expected text keeps as plain
  // characters. That is why the render mode matters as well.
  const written = { formatter: '{b}<br/><b>{c}</b> 1 < 2 <<x>img onerror=x>', ...cover };
  const option = {
    tooltip: [written],
    baseOption: { tooltip: { renderMode: 'auto' } },
    toolbox: { feature: { dataView: { title: '<img onerror=x>' }, restore: {} } },
    xAxis: { axisLabel: { formatter: '<{value}>' } },
    yAxis: { name: 'function (x)', axisLabel: { formatter: 'function (v) { return v; }' } },
    series: [{ type: 'bar', data: [{ value: 1, tooltip: written }] }],
  };
  // The other tooltip fields stay as written; the render mode becomes 'richText' whatever it was.
  // Text that looks like a function is dropped as a formatter but kept as a name.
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

// The huge duration is dropped, while a keyframe keeps its 900 and loses just its loop. The plain
// scatter shows that a series without an effect stays as it is.
test('no animation of a chart goes on for ever by itself', () => {
  const effect = { show: true, symbolSize: 3 };
  const option = {
    animationDuration: 1e9,
    baseOption: { timeline: { autoPlay: true, data: ['2026', '2027'] } },
    graphic: [{ type: 'text', keyframeAnimation: [{ duration: 900, loop: true }] }],
    series: [{ type: 'effectScatter' }, { type: 'lines', effect }, { type: 'scatter' }],
  };
  // The timeline keeps its data and can still be used by hand. An effectScatter has its effect on
  // emphasis instead of all the time.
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

test('the texts of a chart have the color of its ground, but those on a ground of their own keep theirs', () => {
  // The two styles differ just in the color, so the expected option is the same one built with the
  // second style.
  const [white, size] = [{ color: '#fff', fontSize: 12 }, { fontSize: 12 }];
  const tooltip = { backgroundColor: '#000', textStyle: white, renderMode: 'richText' };
  // A background in the same style marks a text with its own ground, as in the tooltip above. Its
  // white stays, while the same white in a plain label goes.
  const badge = { backgroundColor: 'green', ...white };
  const bars = { type: 'bar', itemStyle: { color: 'red' } };
  const option = (text: object) => ({
    tooltip,
    textStyle: text,
    legend: { textStyle: text },
    xAxis: [{ axisLabel: text }],
    series: [
      { ...bars, label: text },
      { ...bars, label: badge },
      { type: 'gauge', detail: text, title: text },
    ],
  });
  expect(sanitizeOption(option(white))).toEqual(option(size));
});

test('the zoom changes in rounded steps and stays within its limits', () => {
  // 2.9 + 0.2 would be 3.1 and is held at 3. toEqual allows no remainder of floating-point sums.
  expect([1, 1.2, 2.9].map((scale) => zoomBy(scale, 0.2))).toEqual([1.2, 1.4, 3]);
  // 0.6 - 0.2 would be 0.4 and is held at 0.5.
  expect([1, 0.6].map((scale) => zoomBy(scale, -0.2))).toEqual([0.8, 0.5]);
});
