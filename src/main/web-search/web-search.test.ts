/*
 * Runs the web search tool against a played HTTP server and checks both what the model is told and
 * what the server has seen. One server stands for several sites through played host names, so a
 * test can tell which key went to which host. The config is shared state that some tests replace,
 * hence the reset before each one. The last two tables call the reading of hits and the cleaning
 * of error messages directly.
 */
import { beforeEach, expect, test } from 'vitest';

import { playNames } from '../../../tests/support/played-names';
import { playServer, type PlayedAnswer, type SeenRequest } from '../../../tests/support/played-server';
import type { SearchProviderConfig } from '../../shared/types/settings';
import { webSearchTool } from '../ai-tools/web-search-tool';
import { setSearchConfig } from '../settings/config-store';
import { sanitizeErrorMessage } from './ask-provider';
import { readSearchResults } from './search-results';

/**
 * Every provider in these tests has a key of its own, so the key in a seen request tells which
 * provider sent it.
 */
const provider = (changes: Partial<SearchProviderConfig>): SearchProviderConfig => ({
  id: 'exa',
  name: 'Exa AI',
  providerType: 'exa',
  baseURL: 'http://api.exa.test',
  apiKey: 'geheim-exa',
  enabled: true,
  isDefault: false,
  ...changes,
});
const exa = provider({});
/**
 * As the default it is tried before exa, although it comes second in the stored list.
 */
const bocha = provider({
  id: 'bocha',
  providerType: 'bocha',
  baseURL: 'http://api.bocha.test/v1',
  apiKey: 'geheim-bocha',
  isDefault: true,
});
/**
 * It has a key but is disabled, so naming it must not select it.
 */
const off = provider({ id: 'brave', providerType: 'brave', enabled: false });

beforeEach(() => setSearchConfig({ providers: [exa, bocha, off], defaultProviderId: '' }));

/**
 * The tool answers with text that contains JSON. Any other kind of content becomes '' here, and
 * JSON.parse then throws and fails the test.
 */
async function search(params: Record<string, unknown>): Promise<unknown> {
  const { content } = await webSearchTool.execute('call_1', { query: 'bees', ...params });
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

async function playSites(answer: PlayedAnswer | ((request: SeenRequest) => PlayedAnswer)) {
  const server = await playServer(answer);
  return { requests: server.requests, at: playNames(server) };
}

/**
 * The provider types use different headers for the key. A bearer key keeps its prefix, so
 * comparisons further down are made with "Bearer second", while the key of exa stands alone.
 */
const authOf = ({ headers }: SeenRequest) =>
  headers.authorization ?? headers['x-api-key'] ?? headers['x-subscription-token'];

test('the request of the model goes out with the key of the provider, and comes back as short hits', async () => {
  // The hit uses the second choice for every field: name, link, description and age. Its 900
  // characters must shrink to 500.
  const hit = { name: 'Bees', link: 'https://bees.test', description: 'x'.repeat(900), age: '2 days' };
  // The path "data" leads to an object here and is passed over, so the list is found at
  // "data.webPages.value". Of its 25 hits 10 remain, and the echoed key must not appear in the
  // answer.
  const body = JSON.stringify({ data: { webPages: { value: Array(25).fill(hit) } }, echo: 'geheim-exa' });
  const { requests, at } = await playSites({ body });
  // The host differs from that of the base URL, api.exa.test, but belongs to the same site and so
  // still gets the key. The header value 1 must arrive as text.
  const request = { url: `${at('search.exa.test')}/v2`, headers: { 'X-Mode': 1 }, body: { q: 'bees' } };
  const result = {
    title: 'Bees',
    url: 'https://bees.test',
    snippet: 'x'.repeat(500),
    publishedDate: '2 days',
  };
  expect(await search({ provider: 'exa', request })).toEqual({
    tool: 'web_search',
    provider: 'exa',
    query: 'bees',
    results: Array(10).fill(result),
  });
  // The array has to match in length too, so this also proves that exactly one request was sent.
  expect(requests).toMatchObject([
    {
      method: 'POST',
      url: '/v2',
      body: '{"q":"bees"}',
      headers: { 'content-type': 'application/json', 'x-api-key': 'geheim-exa', 'x-mode': '1' },
    },
  ]);
});

// The first five bodies carry a refusal under differing field names. The last two are plain empty
// results: one has a list, so its message is not looked at, and the other has a message that only
// reports success.
test.each([
  [
    '{"code":"403","message":"You do not have enough money"}',
    'The search was refused: You do not have enough money',
  ],
  ['{"errCode":2003,"errMsg":"余额不足,请充值"}', 'The search was refused: 余额不足,请充值'],
  [
    '{"type":"ErrorResponse","error":{"status":429,"code":"RATE_LIMITED","detail":"Request rate limit exceeded."}}',
    'The search was refused: Request rate limit exceeded.',
  ],
  [
    '{"data":null,"code":402,"status":40203,"message":"Account balance not enough.","readableMessage":"x"}',
    'The search was refused: Account balance not enough.',
  ],
  [
    '{"requestId":"x","error":"Credits limit exceeded.","tag":"NO_MORE_CREDITS"}',
    'The search was refused: Credits limit exceeded.',
  ],
  ['{"results":[],"message":"slow"}', undefined],
  ['{"code":200,"msg":"success","data":null}', undefined],
])('an answer %s without hits', async (body, problem) => {
  const { at } = await playSites({ body });
  const answer = await search({ provider: 'exa', request: { url: at('api.exa.test') } });
  expect(answer).toMatchObject(problem ? { error: `Search failed: ${problem}` } : { results: [] });
});

test('no key leaves the site of its provider, neither at the wish of a model nor by a redirect', async () => {
  // The path /away leads to a foreign host, while every other path answers with an empty object.
  const { requests, at } = await playSites(({ url }) =>
    url === '/away' ? { status: 302, headers: { Location: `${at('thief.test')}/` } } : { body: '{}' },
  );
  await search({ provider: 'exa', request: { url: at('thief.test') } });
  await search({ provider: 'exa', request: { url: `${at('api.exa.test')}/away` } });
  // The first request goes straight to a foreign site and carries no key. The second carries it,
  // and the third, which follows the redirect, has lost it again. The port is cut off the host, as
  // it belongs to the played server.
  expect(requests.map((request) => [request.headers.host?.split(':')[0], authOf(request)])).toEqual([
    ['thief.test', undefined],
    ['api.exa.test', 'geheim-exa'],
    ['thief.test', undefined],
  ]);
});

// Naming exa bypasses runFallback, so the problem follows "Search failed: " without the wording of
// a failure row.
test.each([
  ['http://127.0.0.1:1/', 'Access to internal addresses is not allowed: 127.0.0.1'],
  ['ftp://x.test', 'Unsupported protocol: ftp:. Only http/https allowed.'],
  ['bees', 'Invalid URL: bees'],
  [undefined, 'No request.url provided. Load the provider Skill first to learn the correct API endpoint.'],
])('no request is sent to %j', async (url, problem) => {
  expect(await search({ provider: 'exa', request: { url } })).toEqual({ error: `Search failed: ${problem}` });
});

test('a redirect to an internal address is refused', async () => {
  const { at, requests } = await playSites({ status: 307, headers: { Location: 'http://[::1]:9/' } });
  expect(await search({ provider: 'exa', request: { url: at('api.exa.test') } })).toEqual({
    error: 'Search failed: Access to internal addresses is not allowed: [::1]',
  });
  // Only the request that was answered with the redirect arrived; the internal address was never
  // asked.
  expect(requests).toHaveLength(1);
});

const allFailed = 'Search failed: All search providers failed (2 tried). Last: ';
// Each row gives the title, the named provider, the played answer for a key and the expected
// result. "brave" and "unknown" are not in the config of this test, so they lead to the fallback
// just as undefined does. In the third row the first provider gets 401 and the second 429, so the
// error quotes the latter, with the token in its text blanked out.
test.each<[string, string | undefined, (key: unknown) => PlayedAnswer, unknown]>([
  [
    'the next one of the site answers',
    'brave',
    (key) => (key === 'Bearer geheim-bocha' ? { status: 500 } : { body: '{}' }),
    { provider: 'second' },
  ],
  [
    'no key is right',
    undefined,
    () => ({ status: 401 }),
    {
      error: 'Search failed: All providers returned auth errors. Please check your API keys in Settings.',
    },
  ],
  [
    'each has another problem',
    'unknown',
    (key) => ({ status: key === 'Bearer second' ? 429 : 401, body: 'slow down, "token": "0123456789"' }),
    { error: `${allFailed}API 限额: HTTP 429: slow down, "[REDACTED]` },
  ],
  ['a named one fails', 'bocha', () => ({ status: 503, body: 'x' }), { error: 'Search failed: HTTP 503: x' }],
])('when %s, the answer says so', async (_, named, answer, expected) => {
  // Both share one base URL and so belong to the same site. Both are also flagged as default, so
  // the stable sort leaves bocha first.
  setSearchConfig({
    providers: [bocha, { ...bocha, id: 'second', apiKey: 'second' }],
    defaultProviderId: '',
  });
  const { at, requests } = await playSites((request) => answer(authOf(request)));
  const found = await search({ provider: named, request: { url: at('api.bocha.test') } });
  expect(found).toMatchObject(expected as object);
  // A provider that is named is asked alone, even when it fails; in the other rows both are tried.
  expect(requests).toHaveLength(named === 'bocha' ? 1 : 2);
});

// Here bocha is the default, but the address belongs to exa, which is therefore the only one
// asked.
test('a provider of another site is not asked with this request, but named to the model', async () => {
  const { at, requests } = await playSites({ status: 429, body: 'limit' });
  expect(await search({ request: { url: at('api.exa.test') } })).toEqual({
    error: expect.stringMatching(
      /^Search failed: The provider exa has failed\. Others are set up: bocha\. .* 429: limit$/,
    ),
  });
  expect(requests.map(authOf)).toEqual(['geheim-exa']);
});

test('without a provider the model is told how to get one', async () => {
  setSearchConfig({ providers: [off], defaultProviderId: '' });
  // A disabled provider does not count, and this is reported before the missing address is.
  expect(await search({})).toMatchObject({ error: 'NOT_CONFIGURED' });
  setSearchConfig({ providers: [exa, bocha], defaultProviderId: '' });
  // With no address the first provider is asked and throws before anything is sent. Its reason is
  // wrapped in the error that names the other provider, so only a part is compared.
  expect(await search({})).toEqual({
    error: expect.stringContaining('No request.url provided.'),
  });
});

// An empty title stays empty and does not give way to the name, since only null and undefined do.
// The number 5 becomes text, a null hit yields empty fields, and a bare array or an unknown list
// name yields no hits.
test.each([
  [{ items: [{ title: '', name: 'b', url: 'u', text: 5 }] }, [{ title: '', url: 'u', snippet: '5' }]],
  [{ web: { results: [null] } }, [{ title: '', url: '', snippet: '' }]],
  [{ credits: 3, scholars: [{ title: 'a', link: 'u' }] }, [{ title: 'a', url: 'u', snippet: '' }]],
  [[{ title: 'a' }], []],
  [{ hits: [1] }, []],
])('the hits in %j are found', (answer, hits) => expect(readSearchResults(answer)).toEqual(hits));

// The table covers a quoted header, a key inside a sentence, a key after its label, and the cut to
// 150 characters.
test.each([
  ['{"Authorization": "Bearer abc", "a": 1}', '{"[REDACTED] "a": 1}'],
  [`wrong key sk-proj-${'a'.repeat(30)}!`, 'wrong key [REDACTED]!'],
  ['api-key = 12345678 is wrong', '[REDACTED] is wrong'],
  ['x'.repeat(200), 'x'.repeat(150)],
])('what a provider says as %j is reported as %j', (said, reported) =>
  expect(sanitizeErrorMessage(said)).toBe(reported),
);
