/*
 * Pins down which kind an error text falls into and what the person then reads. The first matching
 * entry of an ordered list decides, so many texts here hold words of two kinds and prove which one
 * wins.
 */
import { expect, test } from 'vitest';

import { AI_ERRORS } from '../../shared/ai-errors';
import { FAILURES } from '../../shared/failures';
import { classifyAIError, classifyFailure, summariseFailure } from './error-classification';

// "401 Unauthorized, 429" is `auth`, because that kind stands before the rate limit. Numbers are
// compared whole: 8429 is no 429, and 14018 is no 401. The words of an abort are looked for before
// all kinds, so they win even over a 401.
test.each<[error: unknown, category: string | undefined]>([
  [new Error('Request was aborted'), undefined],
  ['Subscription cancelled (401)', undefined],
  ['401 Unauthorized, 429', 'auth'],
  ['Monthly QUOTA used up', 'rate_limit'],
  ["This model's maximum context length is 8192 tokens", 'context_overflow'],
  ['The context length is 8000 tokens, but the messages have 8429 or 14018 tokens', 'context_overflow'],
  ['prompt is too long: 214290 tokens > 200000 maximum', 'context_overflow'],
  ['getaddrinfo ENOTFOUND api.example', 'network'],
  ['Network request failed: connect EACCES 203.0.113.7:403', 'network'],
  ["EACCES: permission denied, open '/vault/.marigrove/sessions/a.jsonl'", 'config'],
  [new Error('Session not found: x'), 'config'],
  [{ status: 429 }, 'rate_limit'],
  ['404 Not Found: No endpoints found that support tool use', 'config'],
  ['ENOSPC: no space left on device, write', 'config'],
  ['EDQUOT: disk quota exceeded, write', 'config'],
  [undefined, 'unknown'],
])('%j is a failure of the kind %s', (error, category) => {
  expect(classifyAIError(error)?.category).toBe(category);
});

// The text contains "abort", for which `classifyAIError` returns null. `classifyFailure` then has
// to fall back to the unknown kind and keep the raw text.
test('an error without an abort is shown, even if its text looks like one', () => {
  expect(classifyFailure(new Error('ECONNABORTED'))).toMatchObject({
    category: 'unknown',
    raw: 'ECONNABORTED',
  });
});

test('a wrong model ID or address is not called a failure that passes', () => {
  expect(classifyFailure('404 Not Found: The model "tea-1" does not exist')).toMatchObject({
    category: 'config',
    hint: expect.stringMatching(/model's ID/),
  });
});

test('an account without credit is not told to try again later', () => {
  const { message, hint } = classifyFailure('402 Payment Required: Insufficient Balance');
  // Joined, so that one pattern can span the end of the message and the start of the hint.
  expect(`${message}. ${hint}`).toMatch(/used up its credit\. Check it with the provider/);
});

// The category stays `rate_limit` in each row, only the words differ. The pattern for missing
// credit is tried before the keyword 429, but rejects a text with "retry in ", so the last row
// falls through to the ordinary limit.
test.each([
  [
    '429 Too Many Requests: You exceeded your current quota, please check your plan and billing details.',
    'noCredit',
  ],
  ['429 Too Many Requests: 余额不足或无可用资源包,请充值。', 'noCredit'],
  ['429: You exceeded your current quota. Please retry in 34.07s.', 'rateLimit'],
] as const)('%j is said as %s', (error, kind) => {
  const { category, message } = classifyFailure(error);
  expect(category).toBe('rate_limit');
  // Some kinds speak the language of the window and others Chinese, so a message in either counts.
  expect(Object.values(AI_ERRORS[kind].message)).toContain(message);
});

// A 403 alone does not mean a bad key: the pattern of `auth` also wants a word such as "key"
// behind it. What no earlier kind claims ends at the last one, `refused`, if 400, 403, 413 or 422
// is its first number.
test.each([
  ['403 Forbidden: Country, region, or territory not supported', 'has refused this request'],
  ['403 Forbidden: This project does not have access to model "tea-1"', 'has refused this request'],
  ['413 Payload Too Large', 'has refused this request'],
  ['422 Unprocessable Entity: temperature: must be at most 1', 'has refused this request'],
  ['403 Forbidden: This key was revoked', 'API 密钥无效或已过期'],
  ['403 Forbidden: quota exceeded', '请求过于频繁，已触发速率限制'],
])('%j: the provider %s', (error, message) => {
  expect(classifyFailure(error).message).toContain(message);
});

// The last text would also fit `refused` by its 400, but the phrases of `DECLINES` are tried
// earlier.
test.each([
  'Provider finish_reason: content_filter',
  'Provider finish_reason: sensitive',
  'The endpoint reported an error: output new_sensitive',
  '400 Bad Request: Input data may contain inappropriate content.',
])('after %j nobody is told to try the same again', (error) => {
  expect(classifyFailure(error)).toMatchObject({
    message: 'The provider has declined this content',
    hint: 'Word it differently, begin a new conversation, or choose another model',
  });
});

// For the unknown and the refused kind the raw text says more than the general message, so it
// comes back unchanged.
test.each([
  ['429 Too Many Requests: slow down', AI_ERRORS.rateLimit.message.zh],
  ['400 Bad Request: Out of order', '400 Bad Request: Out of order'],
  ['Something else', 'Something else'],
  [`${FAILURES.messageTooLong.text} (400 Bad Request)`, FAILURES.messageTooLong.en], // not the conversation
])('a place with one sentence says of %j: %s', (error, said) => expect(summariseFailure(error)).toBe(said));
