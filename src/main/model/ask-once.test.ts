/*
 * Runs `askOnce` against a played model endpoint, which answers with the queued replies and
 * records what it was sent. The provider settings are saved once for all tests, while the recorded
 * requests are emptied before each, so counts and positions in them refer to the running test
 * alone.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import { startModelEndpoint, type ModelEndpoint } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import { saveProviders } from '../settings/config-store';
import { askOnce } from './ask-once';

const config = { providerId: 'played', modelId: 'played-small' };

let endpoint: ModelEndpoint;
beforeAll(async () => {
  endpoint = await startModelEndpoint();
  saveProviders(modelSettings(endpoint).providers);
});
afterAll(() => endpoint.close());
beforeEach(() => (endpoint.requests.length = 0));

test('a request has the parameters that the caller sets, and else the defaults', async () => {
  endpoint.reply('Green.', 'Blue.');
  const answer = await askOnce({
    config,
    system: 'Name a colour.',
    prompt: 'Of grass?',
    temperature: 0,
    maxTokens: 9,
  });
  expect([answer, await askOnce({ config, prompt: 'Of the sky?' })]).toEqual(['Green.', 'Blue.']);
  expect(endpoint.requests).toMatchObject([
    { system: 'Name a colour.', question: 'Of grass?', body: { temperature: 0, max_tokens: 9 } },
    { system: '', question: 'Of the sky?', body: { max_tokens: 16_000 } },
  ]);
  // An unset temperature must be missing from the body, so that the model's own default applies.
  expect(endpoint.requests[1]?.body).not.toHaveProperty('temperature');
});

test('an answer that is cut at its token limit is asked for again', async () => {
  endpoint.reply({ text: '## Goal', finishReason: 'length' }, '## Goal and next steps');
  expect(await askOnce({ config, prompt: 'Sum up', maxTokens: 100 })).toBe('## Goal and next steps');
  // The first answer stops at 100 tokens, so the question is repeated with the model's own limit
  // of 16,000 and the cut text is dropped.
  expect(endpoint.requests.map(({ body }) => body.max_tokens)).toEqual([100, 16_000]);
});

test('an abort and a timeout both end the request, each with its own error', async () => {
  const slow = { text: 'Hm', ending: 'silence' } as const;
  endpoint.reply(slow, slow);
  const stop = new AbortController();
  const stopped = askOnce({ config, prompt: 'Well?', signal: stop.signal, timeoutMs: 60_000 });
  // Aborts only once the request is open, or the test would not show that a running one ends.
  await expect.poll(() => endpoint.openRequests).toBe(1);
  stop.abort();
  await expect(stopped).rejects.toThrow('Request was aborted');

  const late = askOnce({ config, prompt: 'Well?', signal: new AbortController().signal, timeoutMs: 50 });
  // 50 ms divided by 1000 gives the 0.05 seconds. The caller's signal is not aborted here, so the
  // timeout gets its own message.
  await expect(late).rejects.toThrow('The model did not answer within 0.05 seconds');
  await expect.poll(() => endpoint.openRequests).toBe(0);
});

test('a deleted provider is named, and nothing is sent anywhere', async () => {
  await expect(askOnce({ config: { ...config, providerId: 'gone' }, prompt: 'Well?' })).rejects.toThrow(
    'Provider not found: gone',
  );
  expect(endpoint.requests).toEqual([]);
});
