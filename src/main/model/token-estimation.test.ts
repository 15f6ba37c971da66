/*
 * Pins the numbers of the token estimate, from single texts up to the line where a compaction
 * starts. The expected values follow from characters per token, a flat price for images and
 * rounding up, so a change to one of those constants shows here.
 */
import { expect, test } from 'vitest';

import {
  estimateContextMessagesTokens,
  estimateMessagesTokens,
  estimateSystemOverhead,
  estimateTokens,
  resolveTriggerLine,
} from './token-estimation';

test.each([
  ['', 0],
  ['abcdefgh', 2],
  ['你好世界', 6],
  ['ひらカタ한글㐀', 11],
  ['note 笔记', 5], // Latin and CJK characters are estimated separately, then rounded up once
  ['😀', 1], // two UTF-16 code units, neither of them CJK
  ['，。', 1],
])('%j costs %i tokens', (text, tokens) => expect(estimateTokens(text)).toBe(tokens));

// Blocks are priced by type: two CJK characters cost 3 and the image a flat 1500, whatever its
// data holds. A call adds its name (1) to its arguments as JSON, 7 characters at 2 per token, so 4
// more.
test.each<[name: string, content: unknown, tokens: number]>([
  ['plain text', 'abcdefgh', 2],
  ['nothing', undefined, 1],
  ['a stored record', { a: 1 }, 2],
  [
    'text and an image',
    [
      { type: 'text', text: '中文' },
      { type: 'image', data: 'x'.repeat(9000) },
    ],
    1503,
  ],
  [
    'reasoning of either shape',
    [
      { type: 'thinking', thinking: 'abcd' },
      { type: 'thinking', text: 'abcd' },
    ],
    2,
  ],
  ['a call with arguments', [{ type: 'toolCall', name: 'grep', arguments: { a: 1 } }], 5],
  ['a call without arguments', [{ type: 'tool_use', name: 'grep' }], 2],
  [
    'results inside blocks',
    [{ type: 'tool_result', content: [{ type: 'image' }, { type: 'text' }, null] }],
    1501,
  ],
  ['what is no block', [null, 'text', { type: 'new' }], 4],
])('a message holding %s is measured', (_name, content, tokens) => {
  expect(estimateMessagesTokens([{ content }, { content }])).toBe(2 * tokens);
});

test('a context after a compaction counts its summary', () => {
  // Content is measured here as one JSON text, not block by block: 27 characters give 7, though
  // the text block itself is empty.
  const messages = [{ summary: 'abcdefgh' }, { content: [{ type: 'text', text: '' }] }];
  expect(estimateContextMessagesTokens(messages)).toBe(2 + 7);
});

test('the overhead consists of system prompt and tool declarations', () => {
  // `execute` must not count: the declaration is 46 characters of JSON without it, hence 23.
  const tool = { name: 'a', description: 'b', parameters: {}, execute: () => {} };
  expect(estimateSystemOverhead({})).toBe(0);
  expect(estimateSystemOverhead({ systemPrompt: '你好', tools: [tool] })).toBe(3 + 23);
});

test.each([
  [150_000, 200_000, 136_363],
  [100_000, 200_000, 90_909],
  [200_000, 128_000, 98_909], // capped by the context window
  [150_000, 0, 136_363], // unknown context window
])('a threshold of %i in a window of %i starts a compaction at %i', (userThreshold, contextWindow, line) => {
  expect(resolveTriggerLine({ userThreshold, contextWindow })).toBe(line);
});
