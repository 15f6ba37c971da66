import { expect, test } from 'vitest';

import { NO_USAGE } from '../../platform/llm';
import { tokensReadOfLonger } from './unread-prompt';

/** Some 10,000 tokens. */
const systemPrompt = 'I planted tomatoes and basil in the garden today. '.repeat(1000);

test.each([
  ['a server that has cut the prompt', { input: 4096 }, 4096],
  ['a thrifty tokenizer', { input: 8500 }, undefined],
  ['a service that counts its cache apart', { input: 1500, cacheRead: 8500 }, undefined],
  ['a service that counts nothing of its cache', { input: 120 }, undefined],
  ['a service that does not count', {}, undefined],
])('%s', (_, usage, read) => {
  expect(tokensReadOfLonger({ systemPrompt, messages: [] }, { ...NO_USAGE, ...usage })).toBe(read);
});

test('an MCP server whose long schemas the service shortens', () => {
  const properties = Object.fromEntries(
    Array.from({ length: 400 }, (_, index) => [`field${index}`, { title: `Field ${index}`, type: 'string' }]),
  );
  const tools = [
    { name: 'mcp__hub__search', description: 'Search', parameters: { type: 'object', properties } },
  ];
  expect(tokensReadOfLonger({ tools, messages: [] }, { ...NO_USAGE, input: 2000 })).toBeUndefined();
});
