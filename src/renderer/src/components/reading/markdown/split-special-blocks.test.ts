/*
 * Checks how a text is cut into charts, diagrams and Markdown, how an open fence is closed during
 * streaming, and how footnotes are detected.
 */
import { expect, test } from 'vitest';

import { hasFootnotes, preprocessStreamingMarkdown, splitSpecialBlocks } from './split-special-blocks';

const markdown = (content: string) => ({ type: 'markdown', content });

// The language must be in lower case with nothing but blanks behind it on its line; otherwise the
// fence stays Markdown. An empty text still gives one segment.
test.each([
  ['', [markdown('')]],
  ['```echarts\n{}\n```', [{ type: 'echarts', json: '{}' }]],
  [
    'see ```mermaid \n\n a-->b ``` done',
    [markdown('see '), { type: 'mermaid', code: 'a-->b' }, markdown(' done')],
  ],
  [
    '```echarts\n1\n```\n\n```echarts\n2\n```',
    [{ type: 'echarts', json: '1' }, markdown('\n\n'), { type: 'echarts', json: '2' }],
  ],
  ['```ECharts\n{}\n```', [markdown('```ECharts\n{}\n```')]],
  ['```echarts-x\n{}\n```', [markdown('```echarts-x\n{}\n```')]],
])('%j is cut into its charts and diagrams', (text, segments) =>
  expect(splitSpecialBlocks(text)).toEqual(segments),
);

test.each([
  '````md\n```mermaid\na\n```\n````',
  '~~~\n```echarts\n{}\n```\n~~~',
  '```md\n> [!note] a\n> b\n```\n\nafter',
  '> ```mermaid\n> a-->b\n> ```',
  '```\n> [!tip]', // still streaming
])('%j shows how something is written, and stays code', (code) =>
  expect(splitSpecialBlocks(code)).toEqual([markdown(code)]),
);

// An odd number of fences means that one is open. The search goes on three signs after each find,
// so the fourth sign of "````" is not enough for another.
test.each([
  ['a', 'a'],
  ['```js\na', '```js\na\n```'],
  ['```js\na\n```', '```js\na\n```'],
  ['````', '````\n```'], // four signs count once
])('%j is closed while it grows', (text, closed) => expect(preprocessStreamingMarkdown(text)).toBe(closed));

// A note needs at least one sign between its brackets.
test.each([
  ['a[^1]', true],
  ['a^[two\nlines]', true],
  ['a[^]', false],
  ['[^a\n]', false],
  ['^[]', false],
])('%j holds a footnote: %j', (text, holds) => expect(hasFootnotes(text)).toBe(holds));
