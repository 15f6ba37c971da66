/*
 * Calls the `fetch_url` tool as a model would and checks the JSON that it returns, for the
 * built-in extraction as well as for a provider. A local server plays all sites under made-up host
 * names and records the requests it sees. Before each test one provider is configured and the
 * hidden browser page is made to fail, so that no real browser is needed.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { playNames } from '../../../tests/support/played-names';
import { playServer, type PlayedAnswer, type SeenRequest } from '../../../tests/support/played-server';
import { loadHiddenPage } from '../../platform/desktop/system';
import type { SearchProviderConfig } from '../../shared/types/settings';
import { fetchUrlTool } from '../ai-tools/fetch-url-tool';
import { setSearchConfig } from '../settings/config-store';

// With `spy` the module keeps its real functions and only wraps them, so a single one can be
// replaced below.
vi.mock('../../platform/desktop/system', { spy: true });

/**
 * The key is sent only to the provider's own site, so provider requests in these tests go to the
 * host of this `baseURL`.
 */
const reader: SearchProviderConfig = {
  id: 'jina',
  name: 'Jina Reader',
  providerType: 'jina',
  baseURL: 'http://r.jina.test',
  apiKey: 'geheimer-key',
  enabled: true,
  isDefault: false,
};
beforeEach(() => {
  // The reset also clears the recorded calls, on which the check that no browser was opened
  // relies.
  vi.mocked(loadHiddenPage).mockReset().mockRejectedValue(new Error('No browser here'));
  setSearchConfig({ providers: [reader], defaultProviderId: '' });
});

/**
 * Failures come back as an object with `error` instead of being thrown. If the first part of the
 * answer is not text, parsing the empty string throws and the test fails.
 */
async function fetchUrl(params: Record<string, unknown>): Promise<unknown> {
  const { content } = await fetchUrlTool.execute('call_1', params);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

async function playSites(answer: PlayedAnswer | ((request: SeenRequest) => PlayedAnswer)) {
  const server = await playServer(answer);
  return { requests: server.requests, at: playNames(server) };
}

const text = 'Bees find their way home by the sun, even when clouds hide it from everybody else. ';
const page = `<html><head><title>Bees</title></head><body><nav>Menu</nav><article><h2>Ways</h2>
  <p>${text.repeat(10)}</p></article></body></html>`;

// A word count of 161 is the sentence of 16 words ten times, plus the heading "Ways". The menu and
// the heading marks do not count.
test('a page is fetched with the built-in extraction, unless a provider is configured and requested', async () => {
  const { at } = await playSites({ type: 'text/html', body: page });
  const url = `${at('bees.test')}/home`;
  const read = {
    tool: 'fetch_url',
    provider: 'builtin',
    url,
    title: 'Bees',
    content: expect.stringMatching(/^## Ways\n\nBees find their way/),
    wordCount: 161,
  };
  // Naming a provider is not enough: without `request.url` the built-in extraction is used. The
  // last call shows the reverse, a request with no provider configured.
  expect(await fetchUrl({ url, provider: 'jina' })).toEqual(read);
  setSearchConfig({ providers: [], defaultProviderId: '' });
  expect(await fetchUrl({ url, request: { url: at('r.jina.test') } })).toEqual(read);
});

test('what stands beside the article follows below it, and a PDF is told how to be read', async () => {
  const hours = '<footer><p>Open from 9 to 18</p></footer></body>';
  const { at } = await playSites(({ url }) =>
    url === '/pdf'
      ? { type: 'application/pdf', body: '%PDF' }
      : { type: 'text/html', body: page.replace('</body>', hours) },
  );
  // The rest begins directly with the footer, so the menu has been left out, and it is far too
  // short to be cut in the middle.
  expect(await fetchUrl({ url: at('bees.test') })).toMatchObject({
    content: expect.stringMatching(/^## Ways[^]+\n\nElsewhere on the page:\n\nOpen from 9 to 18$/),
  });
  expect(await fetchUrl({ url: `${at('bees.test')}/pdf` })).toEqual({
    error: expect.stringMatching(/but application\/pdf.+ curl -L -o .+pdftotext/),
  });
});

// In the first case "#tag" is no heading, as no space follows the mark, and the lone "#" counts as
// one of the six words. Empty text still counts as one word, because splitting it gives one empty
// piece. JSON without a known content field is returned whole, with the key hidden.
test.each<[PlayedAnswer, object]>([
  [
    { type: 'text/plain', body: 'Warning\n#tag\n# The Bees\nfly' },
    { title: 'The Bees', wordCount: 6 },
  ],
  [
    { type: 'text/plain', body: '' },
    { title: 'bees.test', content: '', wordCount: 1 },
  ],
  [{ body: '{"name":"B","text":"a b"}' }, { title: 'B', content: 'a b', wordCount: 2 }],
  [{ body: '{"data":"geheimer-key"}' }, { title: 'bees.test', content: '{"data":"[REDACTED]"}' }],
])('the response %j of a provider is parsed', async (answer, expected) => {
  const { at, requests } = await playSites(answer);
  // The provider's address differs from that of the page. The answer names the page, and a missing
  // title falls back to the page's host, `bees.test`.
  const request = { url: `${at('r.jina.test')}/http://bees.test` };
  const found = await fetchUrl({ url: 'http://bees.test', request });
  expect(found).toMatchObject({ provider: 'jina', url: 'http://bees.test', ...expected });
  expect(requests).toMatchObject([{ method: 'GET', headers: { authorization: 'Bearer geheimer-key' } }]);
  // A plain GET has no body, so `askProvider` drops the JSON content type.
  expect(requests[0]?.headers).not.toHaveProperty('content-type');
});

test('no internal address is requested: not by the page, the provider, a redirect or the browser', async () => {
  const refused = (host: string) => ({
    error: `Fetch failed: Access to internal addresses is not allowed: ${host}`,
  });
  // The dot at the end still means the local machine, so the check must not be misled by the
  // different spelling.
  const { at, requests } = await playSites({ status: 302, headers: { Location: 'http://localhost./admin' } });
  const request = { url: at('r.jina.test') };
  // The page address is checked first, so nothing is sent even though the provider's own address
  // is allowed.
  expect(await fetchUrl({ url: 'http://192.168.1.1/', request })).toEqual(refused('192.168.1.1'));
  expect(requests).toEqual([]);
  expect(await fetchUrl({ url: at('bees.test') })).toEqual(refused('localhost.'));
  expect(await fetchUrl({ url: 'http://bees.test', provider: 'jina', request })).toEqual(
    refused('localhost.'),
  );
  // A refused address must not be tried again in the browser, unlike the 403 in the next test.
  expect(loadHiddenPage).not.toHaveBeenCalled();
});

test('a page that cannot be fetched is reported', async () => {
  const { at } = await playSites({ status: 403 });
  const request = { url: at('r.jina.test') };
  // After the 403 the hidden page is tried as well, and it is its error that gets reported. A
  // provider has no such second attempt; its message ends after the colon because the body is
  // empty.
  expect(await fetchUrl({ url: at('bees.test') })).toEqual({ error: 'Fetch failed: No browser here' });
  expect(await fetchUrl({ url: 'http://bees.test', provider: 'jina', request })).toEqual({
    error: 'Fetch failed: HTTP 403: ',
  });
  expect(await fetchUrl({ url: 'bees' })).toEqual({ error: 'Fetch failed: Invalid URL: bees' });
});
