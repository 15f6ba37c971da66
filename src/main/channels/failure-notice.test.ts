/*
 * Checks that errors reach a chat in words of the window's language, without technical codes, and
 * that a huge error is handled quickly.
 */
import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { FAILURES } from '../../shared/failures';
import { setConfig } from '../settings/config-store';
import { failureNotice } from './failure-notice';

const { lostInAnswer, emptyAnswer, toolsTooLong } = FAILURES;

test('a chat is told in the language of the window why there is no answer, without codes', () => {
  const lost = `${lostInAnswer.text} (UND_ERR_SOCKET)`;
  expect(failureNotice(lost)).toBe(`[Error] ${lostInAnswer.text}`);
  setConfig('language', 'zh');
  expect(failureNotice(lost)).toMatch(/^\[频道对话出错\] 回答尚未结束/);
  expect(failureNotice(new Error('402 Payment Required: Top up'))).toMatch(/余额已用完（Top up）$/);
  expect(failureNotice(new Error(emptyAnswer.text))).toBe(`[频道对话出错] ${emptyAnswer.zh}`);
  // Given a string, toMatch asks only that it occurs somewhere.
  expect(failureNotice(new Error(`${toolsTooLong.text} (400 Bad Request)`))).toMatch(toolsTooLong.zh);
});

// The text has 26 × 20,000 = 520,000 characters, and a pattern that starts over at each "timed
// out" would exceed the limit. The words expected are in no table, so they stay the same in either
// language.
test('a long error that is in no table takes no time', () => {
  const start = cpuTime();
  expect(failureNotice('It timed out after lunch. '.repeat(20_000))).toMatch(/timed out after lunch/);
  expect(cpuTime() - start).toBeLessThan(1000);
});
