import { expect, test } from 'vitest';

import { contextWindowIn, isContextOverflowError } from './context-overflow';

test.each([
  ['Provider finish_reason: model_context_window_exceeded', true],
  ["This model's Maximum Context Length is exceeded", true],
  ['prompt is too long: 210000 tokens', true],
  ['too many tokens', true],
  ['the request exceeds the available context size, try increasing it', true],
  ['The input token count (9) exceeds the maximum number of tokens allowed (8).', true],
  ['input length and `max_tokens` exceed context limit: 190000 + 16000 > 200000', true],
  ['Range of input length should be [1, 30720]', true],
  ['Range of max_tokens should be [1, 8192]', false],
  ['Network timeout', false],
  ['Invalid API key', false],
  ['429: rate limit of 20000 tokens per minute', false],
])('%j is an overflow: %j', (text, isOverflow) => {
  expect([isContextOverflowError(new Error(text)), isContextOverflowError(text)]).toEqual([
    isOverflow,
    isOverflow,
  ]);
});

test.each([
  ["This model's maximum context length is 8192 tokens. However, you requested 10000 tokens", 8192],
  ['prompt is too long: 210000 tokens > 200000 maximum', 200_000],
  ['the request exceeds the available context size (4096 tokens), try increasing it', 4096],
  ['the request exceeds the available context size. n_ctx: 4096', undefined],
  ['The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).', 1_048_576],
  ['Your request exceeded model token limit: 131072 (requested: 140000)', 131_072],
  ['Range of input length should be [1, 30720]', 30_720],
  ["This model's maximum prompt length is 131072 but the request contains 537812 tokens.", 131_072],
  ['Too many tokens', undefined],
  ['429: limit: 5000 requests', undefined],
])('%j names the window %j', (refusal, tokens) => expect(contextWindowIn(refusal)).toBe(tokens));
