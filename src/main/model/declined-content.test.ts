/*
 * Checks that `isDeclined` tells a refusal of what was said from a block of the account. Both rows
 * with 403 speak of violations too, but contain none of the phrases in `DECLINES`.
 */
import { expect, test } from 'vitest';

import { isDeclined } from './declined-content';

test.each([
  [
    '400 Bad Request: The response was filtered due to the prompt triggering the content management policy.',
    true,
  ],
  [
    '400 Bad Request: Invalid prompt: your prompt was flagged as potentially violating our usage policy.',
    true,
  ],
  ['400 Bad Request: 系统检测到输入或生成内容可能包含不安全或敏感内容', true],
  ['400 Bad Request: The request was rejected because it was considered high risk', true],
  ['403 Forbidden: Your account was suspended for violating our usage policies', false],
  ['403 Forbidden: 账号违规，已被停用', false],
])('%j is about what was said: %j', (refusal, isAboutContent) =>
  expect(isDeclined(refusal)).toBe(isAboutContent),
);
