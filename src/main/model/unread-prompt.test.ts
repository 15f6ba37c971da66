import { expect, test } from 'vitest';

import { type AssistantMessage, NO_USAGE, type Usage, type UserMessage } from '../../platform/llm';
import { tokensReadOfLonger } from './unread-prompt';

const ANSWER: AssistantMessage = {
  role: 'assistant',
  api: 'openai-completions',
  provider: 'p',
  model: 'm',
  endpoint: 'a',
  content: [],
  stopReason: 'stop',
  timestamp: 0,
};
const answerWith = (usage: Partial<Usage>) => ({ ...ANSWER, usage: { ...NO_USAGE, ...usage } });
/** Some 10,000 tokens. */
const systemPrompt = 'I planted tomatoes and basil in the garden today. '.repeat(1000);

test.each([
  ['a server that has cut the prompt', { input: 4096 }, 4096],
  ['a thrifty tokenizer', { input: 8500 }, undefined],
  ['a service that counts its cache apart', { input: 1500, cacheRead: 8500 }, undefined],
  ['a service that counts nothing of its cache', { input: 120 }, undefined],
  ['a service that does not count', {}, undefined],
])('%s', (_, usage, read) => {
  expect(tokensReadOfLonger({ systemPrompt, messages: [] }, answerWith(usage))).toBe(read);
});

test('a service that does not count the tools, and one that cuts the prompt, differ in how their counts grow', () => {
  const tools = [{ name: 'tidy', description: systemPrompt, parameters: {} }];
  const question: UserMessage & { content: unknown[] } = {
    role: 'user',
    content: [{ type: 'text', text: systemPrompt.slice(0, 5000) }],
    timestamp: 0,
  };
  const readNext = (before: number, now: number, endpoint = 'a') =>
    tokensReadOfLonger(
      { tools, systemPrompt: '', messages: [question, answerWith({ input: before }), question] },
      { ...answerWith({ input: now }), endpoint },
    );
  expect(tokensReadOfLonger({ tools, messages: [question] }, answerWith({ input: 4096 }))).toBeUndefined();
  expect([readNext(950, 1900), readNext(4096, 4096)]).toEqual([undefined, 4096]);
  const [afterOtherService, afterCompaction] = [readNext(14_000, 4200, 'b'), readNext(90_000, 4200)];
  expect([afterOtherService, afterCompaction]).toEqual([undefined, undefined]);
  expect(readNext(2600, 1900)).toBeUndefined(); // the last question had a note with it
  question.content.push({ type: 'image', data: '', mimeType: 'image/png' });
  expect(readNext(4090, 4096)).toBeUndefined();
});

test('an MCP server whose long schemas the service shortens', () => {
  const properties = Object.fromEntries(
    Array.from({ length: 400 }, (_, index) => [`field${index}`, { title: `Field ${index}`, type: 'string' }]),
  );
  const tools = [
    { name: 'mcp__hub__search', description: 'Search', parameters: { type: 'object', properties } },
  ];
  expect(tokensReadOfLonger({ tools, messages: [] }, answerWith({ input: 2000 }))).toBeUndefined();
});
