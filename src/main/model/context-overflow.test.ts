/*
 * Feeds error texts of endpoints to `isContextOverflowError` and states for each whether the
 * conversation was too long for the model. The rows with false are near misses, such as a range
 * for `max_tokens` or a limit of tokens per minute.
 */
import { expect, test } from 'vitest';

import { isContextOverflowError } from './context-overflow';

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
  // Asked twice, because the parameter is unknown: an error object and its bare text must give the
  // same result.
  expect([isContextOverflowError(new Error(text)), isContextOverflowError(text)]).toEqual([
    isOverflow,
    isOverflow,
  ]);
});
