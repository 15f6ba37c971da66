import { expect, test } from 'vitest';

import { playNames } from '../../../tests/support/played-names';
import { playServer, type SeenRequest } from '../../../tests/support/played-server';
import { AddressRefused, validateUrl } from './address-guard';
import { sendRequest } from './send-request';

const KEYS = { Authorization: 'Bearer k', 'X-Api-Key': 'k', Accept: 'text/plain' };
const post = { method: 'POST', body: '{"a":1}', headers: KEYS, timeoutMs: 5000 };

/** Sends everybody from "/STATUS/TARGET" to the target. */
const redirecting = ({ url = '' }: SeenRequest) => {
  const [, status, target] = /^\/(\d+)\/(.*)$/.exec(url) ?? [];
  return status ? { status: Number(status), headers: { Location: target ?? '' } } : { body: 'there' };
};

test('keys go along within a site and stay behind when it is left, whatever their header', async () => {
  const server = await playServer(redirecting);
  const at = playNames(server);
  const answer = await sendRequest(
    `${at('api.shop.co.uk')}/307/${at('www.shop.co.uk')}/302/${at('www.other.co.uk')}/`,
    post,
  );
  expect([answer.ok, answer.text()]).toEqual([true, 'there']);
  expect(
    server.requests.map(({ method, body, headers }) => [
      method,
      headers.host?.split(':')[0],
      headers.authorization,
      headers['x-api-key'],
      headers.accept,
      body,
    ]),
  ).toEqual([
    ['POST', 'api.shop.co.uk', 'Bearer k', 'k', 'text/plain', '{"a":1}'],
    ['POST', 'www.shop.co.uk', 'Bearer k', 'k', 'text/plain', '{"a":1}'],
    ['GET', 'www.other.co.uk', undefined, undefined, 'text/plain', ''],
  ]);
});

test.each([
  ['a foreign site with the content', (at: string) => `308/${at}/`, /^Redirected with its content/],
  ['a refused address', () => '302/http://[::1]/', /^Access to internal addresses is not allowed: \[::1\]$/],
  ['a file', () => '302/file:///etc/passwd', /^Redirected to an address that is not on the web: file:$/],
  ['itself', () => '307/', /^Redirected too many times$/],
])('a redirect to %s is not followed', async (_, way, problem) => {
  const server = await playServer((request) => {
    const isLoop = request.url === '/307/';
    return isLoop ? { status: 307, headers: { Location: '/307/' } } : redirecting(request);
  });
  const at = playNames(server);
  const request = sendRequest(`${at('me.github.io')}/${way(at('you.github.io'))}`, {
    ...post,
    guard: validateUrl,
  });
  await expect(request).rejects.toThrow(problem);
  expect(server.requests.every(({ headers }) => headers.host?.startsWith('me.'))).toBe(true);
});

test('a refusal can be told from a failure, and no error quotes a key', async () => {
  await expect(sendRequest('http://10.0.0.1/', { timeoutMs: 10, guard: validateUrl })).rejects.toThrow(
    AddressRefused,
  );
  const badKey = { timeoutMs: 10, headers: { 'X-Api-Key': 'geheim\u2026' } };
  await expect(sendRequest('http://x.test', badKey)).rejects.toThrow(
    /^The header "X-Api-Key" contains characters that no header can have$/,
  );
  await expect(sendRequest('http://me:geheim@x.test', { timeoutMs: 10 })).rejects.toThrow(/^[^:]*$/);
});

test('a server that does not answer, or is not there, is told in words', async () => {
  const server = await playServer(() => ({ headers: { 'Content-Length': '10' }, body: 'half' }));
  await expect(sendRequest(server.address, { timeoutMs: 200 })).rejects.toThrow(
    'Timeout: no answer within 0.2 s',
  );
  server.close();
  await expect(sendRequest(server.address, { timeoutMs: 5000 })).rejects.toThrow(/^fetch failed: .*ECONN/);
});

const LATE = `<script>${' '.repeat(5000)}</script><meta charset="gbk">`;
const FEED = '<?xml version="1.0" encoding="ISO-8859-1"?>';

test.each([
  ['text/html; charset=GBK', [0xc4, 0xe3], '你'],
  ['text/html; charset=iso-8859-1', [0x80, 0x96, 0xe4], '€–ä'],
  ['text/html', [...Buffer.from('<meta charset="big5">'), 0xa7, 0x41], '<meta charset="big5">你'],
  ['text/html', [...Buffer.from(LATE), 0xc4, 0xe3], `${LATE}你`],
  ['application/rss+xml', [...Buffer.from(FEED), 0xfc], `${FEED}ü`],
  ['text/plain', [0xef, 0xbb, 0xbf, 0xe4, 0xbd, 0xa0], '你'],
  ['text/plain; charset=klingon', [0xe4, 0xbd, 0xa0], '你'],
])('text of the type %j is read in its encoding', async (type, bytes, text) => {
  const { address } = await playServer({ type, body: Buffer.from(bytes) });
  expect((await sendRequest(address, { timeoutMs: 5000 })).text()).toBe(text);
});
