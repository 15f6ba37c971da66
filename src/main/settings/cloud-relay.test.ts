/*
 * Checks which addresses count as part of the cloud service, and what the relay returns for
 * answers, redirects and failures. The requests go to small local servers, whose address is passed
 * as the base URL in place of the built-in one. These servers record what reaches them, so a test
 * can also prove that nothing was sent.
 */
import { expect, test } from 'vitest';

import { playServer } from '../../../tests/support/played-server';
import { isBelow, relayToCloud } from './cloud-relay';

test.each([
  ['https://cloud.test', 'https://cloud.test/api/ai-configs', true],
  ['https://cloud.test/', 'https://CLOUD.test:443/api', true],
  ['https://cloud.test/app', 'https://cloud.test/app', true],
  ['https://cloud.test/app', 'https://cloud.test/app/api', true],
  ['https://cloud.test/app', 'https://cloud.test/apple', false],
  ['https://cloud.test/app', 'https://cloud.test/app/%2e%2e/other', false],
  ['https://cloud.test', 'https://cloud.test.evil.org/api', false],
  ['https://cloud.test', 'https://cloud.test@evil.org/api', false],
  ['https://cloud.test', 'https://me@cloud.test/api', false],
  ['https://cloud.test', 'https://cloud.test:8443/api', false],
  ['https://cloud.test', 'http://cloud.test/api', false],
  ['file:///', 'file:///etc/passwd', false],
  ['', 'https://cloud.test/api', false],
  ['', '', false],
])('below %j: %j is %j', (base, address, answer) => expect(isBelow(base, address)).toBe(answer));

test('a request goes out as given and its answer comes back with its status', async () => {
  const { address, requests } = await playServer({ status: 422, body: '{"error":"password"}' });
  const headers = { 'Content-Type': 'application/json', Authorization: 'Bearer token' };

  const url = `${address}/api/auth`;
  // An error status is an ordinary answer: its body is still parsed, and the result has no error
  // text.
  expect(await relayToCloud({ url, method: 'POST', headers, body: { email: 'a' } }, address)).toEqual({
    ok: false,
    status: 422,
    data: { error: 'password' },
  });
  expect(requests).toMatchObject([
    { method: 'POST', url: '/api/auth', body: '{"email":"a"}', headers: { authorization: 'Bearer token' } },
  ]);
});

// The content type decides whether the body is parsed. JSON that cannot be parsed comes back as
// plain text, so the caller still sees what the server sent.
test.each([
  [{ type: 'application/json; charset=utf-8', body: '{"a":1}' }, { a: 1 }],
  [{ type: 'application/json', body: '{"a":' }, '{"a":'],
  [{ type: 'text/plain', body: '{"a":1}' }, '{"a":1}'],
])('an answer %j is read as %j', async (answer, data) => {
  const { address } = await playServer(answer);
  expect(await relayToCloud({ url: address }, address)).toEqual({ ok: true, status: 200, data });
});

test('nothing leaves for another address, and nothing at all while no cloud service is set', async () => {
  const { address, requests } = await playServer();
  // For undefined the parameter takes its default, the built-in base URL. Status 0 means that no
  // answer was received.
  for (const base of ['https://cloud.test', undefined]) {
    expect(await relayToCloud({ url: address }, base)).toEqual({
      ok: false,
      status: 0,
      data: null,
      error: expect.any(String),
    });
  }
  expect(requests).toEqual([]);
});

test('a redirect takes neither the token nor a password to another site', async () => {
  const other = await playServer();
  const { address } = await playServer({
    status: 307,
    headers: { location: other.address.replace('127.0.0.1', 'localhost') },
  });
  const answer = await relayToCloud({ url: address, method: 'POST', body: { password: 'a' } }, address);
  expect(answer).toMatchObject({ ok: false, error: 'Redirected to another site: localhost' });
  expect(other.requests).toEqual([]);
});

test('a service that cannot be reached is told by its reason', async () => {
  const { address, close } = await playServer();
  // With the server closed, its port refuses the connection. The message has to contain the code
  // of the cause, because fetch itself only reports a general failure.
  close();
  expect(await relayToCloud({ url: address }, address)).toEqual({
    ok: false,
    status: 0,
    data: null,
    error: expect.stringContaining('ECONNREFUSED'),
  });
});
