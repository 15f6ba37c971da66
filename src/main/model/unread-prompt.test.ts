/*
 * Checks when a token count reveals that a model has read less than it was sent. The first table
 * isolates the comparison with the fewest tokens the words could make, the second the comparison
 * with the previous answer.
 */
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

// Cached tokens are added before comparing, so 1500 + 8500 passes as a full read. An input of 120
// is below the smallest context of 1000 and proves nothing.
test.each([
  ['a server that has cut the prompt', { input: 4096 }, 4096],
  ['a thrifty tokenizer', { input: 8500 }, undefined],
  ['a service that counts its cache apart', { input: 1500, cacheRead: 8500 }, undefined],
  ['a service that counts nothing of its cache', { input: 120 }, undefined],
  ['a service that does not count', {}, undefined],
])('%s', (_, usage, read) => {
  expect(tokensReadOfLonger({ systemPrompt, messages: [] }, answerWith(usage))).toBe(read);
});

test.each([
  ['a server that cuts each prompt to the same length', { before: 4096, now: 4096, endpoint: 'a' }, 4096],
  ['a service that has read all', { before: 4096, now: 4900, endpoint: 'a' }, undefined],
  ['another service than before', { before: 4096, now: 4096, endpoint: 'b' }, undefined],
])('%s, in a conversation that has grown', (_, { before, now, endpoint }, read) => {
  const question: UserMessage = { role: 'user', content: 'And basil?', timestamp: 0 };
  // These texts are far too short for 4096 tokens to be too few, so only an unchanged count from
  // the same model and endpoint can give a result.
  const messages = [question, answerWith({ input: before }), question];
  expect(tokensReadOfLonger({ messages }, { ...answerWith({ input: now }), endpoint })).toBe(read);
});
