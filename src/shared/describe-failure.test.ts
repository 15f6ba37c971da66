/*
 * Checks how errors become sentences: describeFailure gives what a person reads, reportFailure the
 * shorter line that keeps the code of a system error. The messages run through the real tables, so
 * the cases also guard the order of the patterns there.
 */
import { expect, test } from 'vitest';

import { describeFailure, reportFailure } from './describe-failure';

// The first pattern that fits wins, so narrow ones are tried first: "connect EPERM" blames the
// firewall, a bare EPERM the rights of the folder. "ENOENTRY" and the 403 answer hold the letters
// of a code or phrase, and must come through unchanged.
test.each([
  ["ENOTDIR: not a directory, mkdir '/vault/a.md/b'", 'Something else already has this name.'],
  ['Edit failed: EISDIR: illegal operation on a directory, read', 'This is a folder'],
  ['The page could not be loaded: net::ERR_NAME_NOT_RESOLVED', 'There is no connection.'],
  ['The page could not be loaded: net::ERR_EMPTY_RESPONSE', 'There is no connection.'],
  ['fetch failed', 'There is no connection.'],
  ['Network request failed: connect EPERM 203.0.113.7:443', 'Check its firewall.'],
  ["EPERM: operation not permitted, open '/vault/a.md'", 'Marigrove may not write here.'],
  ['ENOSPC: no space left on device, write', 'The disk is full.'],
  ['Network request failed: self-signed certificate in certificate chain', 'Set NODE_EXTRA_CA_CERTS'],
  ['Network request failed: certificate has expired', 'the clock of this computer'],
  ['SQLITE_IOERR_SHMSIZE: disk I/O error', 'The disk is full.'],
  ['SQLITE_CANTOPEN: unable to open database file', 'Marigrove may not write here.'],
  ['This memory does not exist any more.', 'This memory does not exist any more.'],
  ['The answer broke off. Send the message again. (ECONNRESET)', 'Send the message again.'],
  ['The name ENOENTRY is taken', 'The name ENOENTRY is taken'],
  ['Network request failed: terminated', 'The connection was closed'],
  ['403 Your account was terminated', '403 Your account was terminated'],
  ['404 Invalid URL (POST /chat/completions)', '404 Invalid URL (POST /chat/completions)'],
])('%j is told in words', (message, sentence) => {
  expect(describeFailure(new Error(message), 'en')).toContain(sentence);
});

test('why a page cannot be captured is told in the language of the window', () => {
  const error = new Error('The site has a problem of its own (503). Try again later');
  expect(describeFailure(error, 'zh')).toBe('该网站暂时出现故障，请稍后重试。');
});

test('why a tool of the agent has failed is told in the language of the window', () => {
  expect(describeFailure('invalid regex: Unterminated group', 'zh')).toBe('搜索模式无效：Unterminated group');
});

test('the JSON of a service is left out', () => {
  expect(describeFailure('418 I am a teapot: {"code":7}', 'en')).toBe('418 I am a teapot');
});

test('an error may have its code beside its message', () => {
  // The message names no code, so only the `code` property can lead to the sentence.
  const error = Object.assign(new Error('connect 127.0.0.1:1'), { code: 'ECONNREFUSED' });
  expect(describeFailure(error, 'zh')).toBe('无法连接。请检查地址和网络。');
});

// The code and what follows the system call stay: "EACCES: permission denied, mkdir '/etc/Audio'"
// shrinks to "EACCES '/etc/Audio'". "fetch failed" holds no such code, so its sentence stands.
test.each([
  ['Connection failed: connect ECONNREFUSED 127.0.0.1:1', '连接失败：ECONNREFUSED 127.0.0.1:1'],
  ["TTS 合成失败: EACCES: permission denied, mkdir '/etc/Audio'", "TTS 合成失败: EACCES '/etc/Audio'"],
  ['Auth failed (HTTP 401): Wrong key', '认证失败（HTTP 401）：Wrong key'],
  ['fetch failed', '无法连接。请检查地址和网络。'],
])('below an advice, %j keeps its code', (message, report) => {
  expect(reportFailure(message, 'zh')).toBe(report);
});
