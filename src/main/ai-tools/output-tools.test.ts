/*
 * Tests the two tools whose output the user sees, charts and deliverables, by calling them as an
 * agent does and parsing the JSON text they return. The chart tables hold options that must be
 * refused, with their exact errors, and options that must come back as they are. The deliverable
 * tests need a vault on disk, because a file is accepted by where it lies.
 */
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { setVaultPath } from '../vault/current-vault';
import { createDeliverableTool } from './create-deliverable-tool';
import type { AgentTool } from './define-tool';
import { renderChartTool } from './render-chart-tool';

/**
 * Reads just the first part of the answer and parses it, so the tests compare plain objects and
 * not the wrapping of a tool call.
 */
async function call(tool: AgentTool, params: Record<string, unknown>): Promise<unknown> {
  const { content } = await tool.execute('call_1', params);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

/**
 * Expected in two rows below: alone for a series that has a type, and as the second error for one
 * that has neither type nor data.
 */
const noData = 'series[0] 缺少 data 或 dataset 字段';
// The option is given as a string, so that broken JSON can be a row too. Each list holds all
// errors in their order: checking goes on after the first, as where series[0] is no object and
// series[1] has an unknown type. The later rows are about values that look like numbers or dates
// but are not, such as "82.4 kg", "1,200" or "01.03.2026", and the error gives the path to the
// value.
test.each([
  ['{', [expect.stringMatching(/^JSON 解析失败: /)]],
  ['null', ['option 必须是 JSON 对象']],
  ['{}', ['缺少 series 字段 — 至少需要一个 series 配置']],
  ['{"series":{}}', ['series 必须是非空数组']],
  ['{"series":[{"type":"bar"}]}', [noData]],
  ['{"series":[{}]}', ['series[0] 缺少 type 字段（如 "line", "bar", "pie" 等）', noData]],
  [
    '{"series":[1,{"type":"foo","data":[]}]}',
    ['series[0] 不是有效对象', 'series[1].type "foo" 不是已知的图表类型，可能无法渲染'],
  ],
  ['{"series":[{"type":"bar","data":[1]}]}', ['series[0] 还需要: xAxis, yAxis']],
  ['{"xAxis":[],"yAxis":{},"series":[{"type":"line","data":[1]}]}', ['series[0] 还需要: xAxis']],
  [
    '{"xAxis":{},"yAxis":{},"series":[{"type":"line","yAxisIndex":1,"data":[1]}]}',
    ['series[0] 还需要: yAxis[1]'],
  ],
  [
    '{"polar":{},"series":[{"type":"bar","coordinateSystem":"polar","data":[1]}]}',
    ['series[0] 还需要: angleAxis, radiusAxis'],
  ],
  ['{"series":[{"type":"radar","data":[1]}]}', ['series[0] 还需要: radar']],
  [
    '{"series":[{"type":"graph","nodes":[{"name":"a"}]}]}',
    ['series[0] 需要 "layout": "force" 或 "circular"，或为每个节点指定 x 和 y'],
  ],
  ['{"series":[{"type":"map","data":[]}]}', ['series[0] 是地图，无法绘制，请换一种图表类型']],
  [
    '{"xAxis":{"data":["a"]},"yAxis":{"axisLabel":{"formatter":"function (v) { return v }"}},"series":[{"type":"bar","data":["82.4 kg",1]}]}',
    [
      expect.stringContaining('yAxis.axisLabel.formatter'),
      expect.stringContaining('series[0].data[0] is "82.4 kg"'),
    ],
  ],
  [
    '{"xAxis":{"type":"time"},"yAxis":{},"series":[{"type":"line","data":[["2026-03-01",1],["01.03.2026",2]]}]}',
    [expect.stringContaining('series[0].data[1][0] is "01.03.2026", which is no date')],
  ],
  ['{"series":[{"type":"pie","data":[{"name":"a","value":"1,200"}]}]}', [expect.stringContaining('"1,200"')]],
  [
    '{"xAxis":{"data":["Mon"]},"yAxis":{},"series":[{"type":"candlestick","data":[["12 €",13,11,14]]}]}',
    [expect.stringContaining('series[0].data[0][0] is "12 €"')],
  ],
  [
    '{"series":[{"type":"treemap","data":[{"children":[{"value":"5 GB"}]}]}]}',
    [expect.stringContaining('children[0].value')],
  ],
  [
    '{"dataset":{"source":[["month","income"],["May","3,200"]]},"xAxis":{"type":"category"},"yAxis":{},"series":[{"type":"bar"}]}',
    [expect.stringContaining('dataset.source[1][1]')],
  ],
])('the chart %s is refused', async (option, errors) => {
  expect(await call(renderChartTool, { option })).toEqual({ valid: false, errors });
});

// The counterparts of the refusals: "82.4", null and "-" pass as values, and a time axis takes
// both "2026-01-31 10:00" and a number of milliseconds. Text is fine where it is a name, as in the
// first row of a dataset or on a category axis. Data may also come from elsewhere than the series
// itself: from a dataset, or from options next to a baseOption.
test.each([
  { xAxis: {}, yAxis: [{}], series: [{ type: 'bar', data: [1] }] },
  { dataset: { source: [[1]] }, xAxis: {}, yAxis: {}, series: [{ type: 'bar' }, { type: 'line' }] },
  {
    dataset: {
      source: [
        ['for', 'euros'],
        ['Rent', 980],
      ],
    },
    series: [{ type: 'pie' }],
  },
  {
    polar: {},
    angleAxis: {},
    radiusAxis: {},
    series: [{ type: 'bar', coordinateSystem: 'polar', data: [1] }],
  },
  { baseOption: { xAxis: {}, yAxis: {}, series: [{ type: 'bar' }] }, options: [{ series: [{ data: [1] }] }] },
  { series: [{ type: 'sankey', nodes: [], links: [] }] },
  { xAxis: {}, yAxis: {}, series: [{ type: 'candlestick', data: [['2026-01-31', 12, 13, 11, 14]] }] },
  { series: [{ type: 'graph', layout: 'circular', nodes: [{ name: 'a' }] }] },
  {
    xAxis: { data: ['a => b'] },
    yAxis: {},
    series: [{ type: 'line', data: ['82.4', null, '-', { value: 3 }] }],
  },
  {
    xAxis: { type: 'time' },
    yAxis: {},
    series: [
      {
        type: 'line',
        data: [
          ['2026-01-31 10:00', 1],
          [1767225600000, 2],
        ],
      },
    ],
  },
  { xAxis: {}, yAxis: { type: 'category' }, series: [{ type: 'bar', data: [[3, 'Long name']] }] },
  {
    dataset: { source: [{ day: '2026-01-31', kg: 82 }] },
    xAxis: { type: 'time' },
    yAxis: {},
    series: [{ type: 'line' }],
  },
])('the chart %j comes back as it is', async (option) => {
  // The option goes in as a string and comes back as an object. Further keys in the answer would
  // not fail this comparison.
  expect(await call(renderChartTool, { option: JSON.stringify(option) })).toMatchObject({
    valid: true,
    option,
  });
});

test('only what the user can open is declared', async () => {
  // The file is empty, since the test is about its place and not its content.
  const vault = makeVault({ 'Videos/tea.mp4': '' });
  setVaultPath(vault);
  const declare = (source: string, sourceRef: string) =>
    call(createDeliverableTool, { type: 'video', title: 'tea.mp4', source, sourceRef });
  const refused = { error: expect.stringContaining('copy it there first') };
  // Three ways to write the same file: relative to the vault, as a full path, and with a leading
  // slash that stands for the vault root. The first and the last come back in the relative form.
  expect(await declare('file', 'Videos/tea.mp4')).toMatchObject({ sourceRef: 'Videos/tea.mp4' });
  expect(await declare('file', join(vault, 'Videos/tea.mp4'))).toMatchObject({ success: true });
  expect(await declare('file', '/Videos/tea.mp4')).toMatchObject({ sourceRef: 'Videos/tea.mp4' });
  // This test file exists but lies outside the vault, while the coffee video would lie inside but
  // does not exist. Both get the same advice.
  expect(await declare('file', import.meta.filename)).toEqual(refused);
  expect(await declare('file', 'Videos/coffee.mp4')).toEqual(refused);
  // A file address must not get around the check by being declared as a url.
  expect(await declare('url', 'file:///etc/passwd')).toMatchObject({ error: expect.any(String) });
});

test('a declared deliverable gets an id of its own', async () => {
  const deliverable = { type: 'document', title: 'report.md', source: 'inline' };
  const declare = () => call(createDeliverableTool, { ...deliverable, content: '# Report' });
  const first = await declare();
  // The content is not repeated in the answer: toEqual would fail on a key that is not listed
  // here.
  expect(first).toEqual({
    success: true,
    deliverableId: expect.stringMatching(/^del-\d{13}-[a-z\d]{6}$/),
    ...deliverable,
  });
  // The first answer is fully described above, so only the id can make the second one differ.
  expect(await declare()).not.toEqual(first);
  expect(await call(createDeliverableTool, { ...deliverable, type: 'code' })).toEqual({
    error: expect.stringContaining('document, image, chart'),
  });
  // An inline source without content is refused, although type and title are valid.
  expect(await call(createDeliverableTool, deliverable)).toEqual({
    error: 'There is nothing to show: give content',
  });
});
