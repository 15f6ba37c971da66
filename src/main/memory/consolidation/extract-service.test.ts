/*
 * Checks the way from messages to memories without calling a model: filtering what was said,
 * building the prompt and reading an answer back. Small limits are passed in, so that little input
 * is enough to reach them. An unusable answer is expected to give an empty list, not an error.
 */
import { expect, test } from 'vitest';

import { buildExtractPrompt, filterExtractInput, parseExtractEntries } from './extract-service';

test('only what people and the assistant said is taken, and not too much of it', () => {
  const user = (content: string) => ({ role: 'user', content });
  // The long answer ends up exactly at the cap: 999 characters and the ellipsis make 1000.
  expect(
    filterExtractInput(
      [
        user(' Hi '),
        { role: 'assistant', content: 'x'.repeat(5000) },
        { role: 'tool', content: 'result' },
        { ...user('result'), toolCallId: 'call' },
        { role: 'system', content: 'rules' },
        { role: 'assistant' },
        user(' '),
      ],
      { perMessageCap: 1000 },
    ),
  ).toEqual([user('Hi'), { role: 'assistant', content: `${'x'.repeat(999)}…` }]);
  const many = Array.from({ length: 50 }, (_, index) => user(String(index)));
  expect(filterExtractInput(many, { maxMessages: 2 })).toEqual([user('48'), user('49')]);
});

test('the prompt holds the dialogue and the rules', () => {
  expect(buildExtractPrompt([])).toBe('');
  const lines = buildExtractPrompt([
    { role: 'user', content: 'I like tea' },
    { role: 'assistant', content: 'Noted' },
  ]).split('\n');
  // Neither turn has a time, so no day line precedes the dialogue. Six lines up to the blank one
  // after it and 25 of rules make 31.
  expect([lines.length, ...lines.slice(1, 7), lines.at(-1)]).toEqual([
    31,
    '',
    '对话：',
    '用户: I like tea',
    '助手: Noted',
    '',
    '抽取规则：',
    '输出：',
  ]);
});

const tea = { category: 'preference', content: 'Likes tea' };
const json = JSON.stringify([tea]);
// The bracketed numbers around the fence must not be taken for the list. Categories are compared
// by case, so `Preference` is dropped.
test.each([
  ['a plain array', json, [tea]],
  ['a fence with words around it', `Here [1]:\n\`\`\`JSON\n${json}\n\`\`\`\nDone [2].`, [tea]],
  ['nothing worth keeping', '[]', []],
  ['prose', 'not json at all', []],
  ['brackets the wrong way round', '] [', []],
  ['an object', '{"a":[1]}', []],
  [
    'unusable items',
    JSON.stringify([null, { ...tea, category: 'Preference' }, { ...tea, content: ' ' }, tea]),
    [tea],
  ],
  ['too many items', JSON.stringify(Array(20).fill(tea)), [tea, tea, tea]],
])('an answer with %s', (_, answer, expected) => {
  expect(parseExtractEntries(answer, { maxEntries: 3 })).toEqual(expected);
});
