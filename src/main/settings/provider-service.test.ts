/*
 * Runs `testProvider` and `fetchModels` against local servers that give a prepared answer and
 * record the requests that reach them. The probe tests pin down which answers count as an accepted
 * key, judged by status, content type and body together. The model tests cover how a list is
 * cleaned and sorted, and that a failure gives an empty list instead of an error. The last test
 * follows the key itself through redirects and messages.
 */
import { expect, test } from 'vitest';

import { playServer } from '../../../tests/support/played-server';
import { fetchModels, testProvider } from './provider-service';

const connected = {
  success: true,
  latencyMs: expect.any(Number),
  message: expect.stringMatching(/^Connected \(\d+ms\)$/),
};

// A 404 in JSON counts as connected: the endpoint got as far as looking for the model.
test('the probe is one small chat request below the base address', async () => {
  const { address, requests } = await playServer({ status: 404, body: '{"error":"no such model"}' });

  // The spaces and trailing slashes must go before the path is added: " …/v1// " becomes
  // "…/v1/chat/completions".
  expect(await testProvider(` ${address}/v1// `, 'key')).toEqual(connected);

  expect(requests).toHaveLength(1);
  expect(requests[0]).toMatchObject({
    method: 'POST',
    url: '/v1/chat/completions',
    headers: { authorization: 'Bearer key', 'content-type': 'application/json' },
  });
  expect(JSON.parse(requests[0]?.body ?? '')).toEqual({
    model: 'test',
    messages: [{ role: 'user', content: 'hi' }],
    max_tokens: 1,
  });
});

test.each([401, 403])('an endpoint that answers %i refuses the key', async (status) => {
  const { address } = await playServer({ status, body: '{"error":{"message":"Incorrect API key"}}' });
  expect(await testProvider(address, 'key')).toEqual({
    success: false,
    message: `Auth failed (HTTP ${status}): Incorrect API key`,
  });
});

// With status 400 the text decides: a reason that mentions an API key is a refusal. The third body
// complains only about the model, so the probe goes on and reports a connection.
test.each([
  // Some refuse a key with the status of a malformed request.
  ['[{"error":{"code":400,"message":"API key not valid. Please pass a valid API key."}}]', false],
  ['{"code":"Client specified an invalid argument","error":"Incorrect API key provided: ab***yz."}', false],
  ['{"error":{"message":"test is not a valid model ID","code":400}}', true],
])('the refusal %s means that the key is accepted: %j', async (body, success) => {
  const { address } = await playServer({ status: 400, body });
  expect(await testProvider(address, 'key')).toMatchObject({
    success,
    message: expect.stringMatching(success ? /^Connected/ : /^Auth failed \(HTTP 400\): .*API key/),
  });
});

// The content type outweighs the status here, so even a page with status 200 fails.
test.each([200, 404, 502])('a web page with status %i is no endpoint', async (status) => {
  const { address } = await playServer({ status, type: 'text/html; charset=utf-8', body: '<h1>Hello' });
  expect(await testProvider(address, 'key')).toEqual({
    success: false,
    message: `There is a web page at this address, and no model (HTTP ${status})`,
  });
});

// Differs from the 404 of the first test only in being plain text instead of JSON.
test('an address without the path of the models is no endpoint', async () => {
  const { address } = await playServer({ status: 404, type: 'text/plain', body: '404 page not found' });
  const message = 'There is no model at this address (HTTP 404)';
  expect(await testProvider(address, 'key')).toEqual({ success: false, message });
});

test('a probe that gets no answer tells why', async () => {
  const { address, close } = await playServer();
  // The server speaks plain HTTP, so a TLS handshake with it fails. This has to run before
  // `close`, after which the same port refuses connections.
  expect(await testProvider(address.replace('http:', 'https:'), 'key')).toEqual({
    success: false,
    message: 'SSL: wrong version number',
  });
  close();
  const port = new URL(address).port;
  expect(await testProvider(address, 'key')).toEqual({
    success: false,
    message: `connect ECONNREFUSED 127.0.0.1:${port}`,
  });
  expect(await testProvider('no address', 'key')).toEqual({ success: false, message: 'Invalid URL' });
  expect(await fetchModels(address, 'key')).toEqual([]);
});

test('models are sorted by name and have the details that the endpoint lists', async () => {
  // For "z" the empty name is dropped and the length 0 is passed over in favour of 8192. For "b"
  // the list of inputs outweighs `modality`, hence no vision. The entry with an empty id and the
  // bare string end up without an id and are left out.
  const data = [
    { id: 'z', name: '', context_length: 0, context_window: 8192, architecture: { modality: 'text+image' } },
    {
      id: 'b',
      name: 'B',
      context_length: 5,
      architecture: { input_modalities: ['text'], modality: 'image' },
    },
    { id: '', name: 'nameless' },
    { id: 'a', architecture: {} },
    'text',
  ];
  const { address, requests } = await playServer({ body: JSON.stringify({ data }) });

  // Strict equality also fails on a key that is present but undefined, so unknown details must be
  // absent.
  expect(await fetchModels(`${address}/`, 'key')).toStrictEqual([
    { id: 'a' },
    { id: 'b', name: 'B', contextLength: 5, supportsVision: false },
    { id: 'z', contextLength: 8192, supportsVision: true },
  ]);
  expect(requests[0]).toMatchObject({ url: '/models', headers: { authorization: 'Bearer key' } });
});

// One null entry empties the whole list, because taking fields from null throws, whereas a string
// entry is merely left out. A valid list under status 500 is not read at all.
test.each([
  [{ body: '[{"id":"a"}]' }, [{ id: 'a' }]], // a bare list
  [{ body: '{"data":{}}' }, []],
  [{ body: '[{"id":"a"},null]' }, []],
  [{ body: '<html>' }, []],
  [{ status: 500, body: '[{"id":"a"}]' }, []],
])('the answer %j lists %j', async (answer, models) => {
  const { address } = await playServer(answer);
  expect(await fetchModels(address, 'key')).toEqual(models);
});

test('a key goes neither to another site nor into any message', async () => {
  const other = await playServer();
  const { address } = await playServer({
    status: 307,
    headers: { location: other.address.replace('127.0.0.1', 'localhost') },
  });
  const answer = await testProvider(address, 'sk-secret');
  expect(answer).toMatchObject({ success: false, message: 'Redirected to another site: localhost' });
  expect(other.requests).toEqual([]);

  // A line break cannot stand in a header. The key is checked before `fetch` sees it, so the
  // message quotes no part of it.
  expect(await testProvider(address, 'sk-first\nsecond-half')).toEqual({
    success: false,
    message: 'The API key contains characters that no key can have',
  });
  const quoting = await playServer({ status: 401, body: 'Wrong key: sk-secret' });
  expect((await testProvider(quoting.address, 'sk-secret')).message).toBe(
    'Auth failed (HTTP 401): Wrong key: [REDACTED]',
  );
});
