/*
 * Sends requests to the image handlers by channel name and checks their answers together with what
 * the settings store holds afterwards. The handlers are registered once on loading, which has to
 * come before the first request. The store is shared, so each test starts with cleared image
 * settings and one enabled LLM provider to link to. Connection tests run against a played server,
 * and the last tests turn files on disk into data URLs.
 */
import { mkdtempSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import sharp from 'sharp';
import { beforeEach, expect, test } from 'vitest';

import { playServer, type PlayedAnswer } from '../../../tests/support/played-server';
import type { DesktopWindow } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { ImageProviderList } from '../../shared/types/images';
import type { TestOutcome } from '../../shared/types/outcome';
import type { ImageProviderType } from '../../shared/types/settings';
import { answerRequest } from '../ipc/handle';
import { getImageGenConfig, saveProviders, setConfig, setImageGenConfig } from '../settings/config-store';
import { registerImageGenHandlers } from './handlers';

registerImageGenHandlers();
/**
 * An empty object takes the place of the window; the rest follows the route of a real request.
 */
const ask = (channel: string, ...args: unknown[]) => answerRequest({} as DesktopWindow, channel, args);
const list = () => ask(IPC_CHANNELS.IMAGE_GET_PROVIDERS) as Promise<ImageProviderList>;

const llm = { id: 'llm', name: 'LLM', baseURL: 'https://llm.test', apiKey: 'k', enabled: true, createdAt: 0 };
beforeEach(() => {
  setConfig('imageGen', null);
  saveProviders([llm]);
});

test('presets are listed as they were saved, with the URL and key of a linked provider', async () => {
  const { providers, ...rest } = await list();
  // The order matters as well: the steps below pick presets by their index.
  expect(providers.map(({ id, active, apiKey }) => [id, active, apiKey])).toEqual(
    [
      'openai-gpt-image',
      'volcengine-seedream',
      'siliconflow-flux',
      'openrouter-image',
      'google-nano-banana',
    ].map((id) => [id, false, '']),
  );
  expect(rest).toMatchObject({ defaultProviderId: '', globalProviders: [llm] });
  expect(Object.keys(rest.descriptions)).toHaveLength(5);

  // None of the provider handlers sets outputSubdir. It has to survive the saving, the new default
  // and the deletion, since each of them writes the whole configuration.
  setImageGenConfig({ ...getImageGenConfig(), outputSubdir: 'art' });
  await ask(IPC_CHANNELS.IMAGE_SAVE_PROVIDER, { ...providers[1], providerId: 'llm' });
  // A copy under a new id is no preset, so it is listed behind the five of them, at index 5. It
  // has neither link nor key and is therefore inactive.
  await ask(IPC_CHANNELS.IMAGE_SAVE_PROVIDER, { ...providers[2], id: 'custom-1' });
  await ask(IPC_CHANNELS.IMAGE_SET_DEFAULT, 'custom-1');
  const changed = await list();
  expect(changed.providers[1]).toMatchObject({ apiKey: 'k', baseURL: 'https://llm.test', active: true });
  expect(changed.providers[5]).toMatchObject({ id: 'custom-1', active: false });
  // The record was saved as active. The list still shows it as inactive once its source is
  // disabled.
  saveProviders([{ ...llm, enabled: false }]);
  expect((await list()).providers[1]).toMatchObject({ active: false });

  await ask(IPC_CHANNELS.IMAGE_DELETE_PROVIDER, 'custom-1');
  // The link's key appeared in the list but never entered the record. The deleted provider was the
  // default, so that choice is cleared too.
  expect(getImageGenConfig()).toMatchObject({
    providers: [{ id: 'volcengine-seedream', apiKey: '' }],
    defaultProviderId: '',
    outputSubdir: 'art',
  });
  expect(await ask(IPC_CHANNELS.IMAGE_SAVE_PROVIDER, { id: '', name: 'x' })).toEqual({
    success: false,
    message: 'Provider id and name are required',
  });
});

// The list shows this provider with the source's address and key 'k'. Given a key of its own, it
// returns to own.test. Unlinked but still with 'k', it stays at llm.test, where that key belongs.
// Still linked, its record keeps own.test for later.
test.each([
  [{ apiKey: 'own key' }, 'https://own.test'],
  [{ apiKey: 'k' }, 'https://llm.test'], // the source's key goes on to the source
  [{ providerId: 'llm', apiKey: '', defaultModel: 'm' }, 'https://own.test'],
])('a linked provider with an address of its own is saved with %j for %s', async (changes, saved) => {
  const provider = {
    id: 'custom-1',
    name: 'P',
    providerType: 'openai-compatible',
    providerId: 'llm',
    apiKey: '',
  } as const;
  setImageGenConfig({
    ...getImageGenConfig(),
    providers: [{ ...provider, baseURL: 'https://own.test', defaultModel: '', active: true }],
  });
  const listed = (await list()).providers.find(({ id }) => id === 'custom-1');
  expect(listed).toMatchObject({ baseURL: 'https://llm.test', apiKey: 'k' });
  // The link is removed first, and the changes come last: only the third row puts it back.
  const answer = await ask(IPC_CHANNELS.IMAGE_SAVE_PROVIDER, { ...listed, providerId: '', ...changes });
  expect(answer).toMatchObject({ success: true, saved: { baseURL: saved } }); // the next save sends this one
  expect(getImageGenConfig().providers).toMatchObject([{ id: 'custom-1', baseURL: saved, ...changes }]);
});

// Google gets the key in the query, where the plus sign has to become %2B; the others get it in a
// header.
test.each<[ImageProviderType, string, string]>([
  ['openai-compatible', '/v1/', '/v1/models'],
  ['openai-image2', '', '/v1/models'],
  ['volcengine-seedream', '/api/v3', '/api/v3/models'],
  ['google-nano-banana-pro', '/v1beta', '/v1beta/models?key=geheim%2Bkey'],
])('a provider of the type %s is tested by its list of models', async (providerType, path, url) => {
  // The server hands out this same object each time, so changing it below changes the next answer
  // without a second server.
  const answer: PlayedAnswer = { body: '{"data":[]}' };
  const { address, requests } = await playServer(() => answer);
  const provider = { id: 'p', name: 'P', providerType, baseURL: address + path, apiKey: 'geheim+key' };
  const test = () => ask(IPC_CHANNELS.IMAGE_TEST_PROVIDER, provider) as Promise<TestOutcome>;
  const isGoogle = providerType === 'google-nano-banana-pro';
  expect(await test()).toEqual({ success: true, message: `Connected to ${isGoogle ? 'Google AI' : 'P'}` });
  expect(requests[0]).toMatchObject({ method: 'GET', url });
  expect(requests[0]?.headers.authorization).toBe(isGoogle ? undefined : 'Bearer geheim+key');

  Object.assign(answer, { status: 401, body: `wrong geheim+key ${'x'.repeat(300_000)}` });
  const { success, message } = await test();
  expect(success).toBe(false);
  // The reason is cut to 200 characters: 'wrong [REDACTED] ' takes 17 of them, which leaves 183
  // for the x.
  expect(message).toMatch(/^HTTP 401: wrong \[REDACTED\] x{183}\.\.\.$/);
  // The status has to be set back, because Object.assign would otherwise leave the 401 in place.
  Object.assign(answer, { status: 200, type: 'text/html', body: '<title>Welcome</title>' });
  expect(await test()).toEqual({
    success: false,
    message: 'There is no list of models at this address',
  });
});

test('a thumbnail is a small copy that fills a square', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'shown-')), 'wide.svg');
  writeFileSync(file, '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="300"/>');
  const url = String(await ask(IPC_CHANNELS.IMAGE_GET_DATA, file, 64));
  const copy = await sharp(Buffer.from(url.replace('data:image/webp;base64,', ''), 'base64')).metadata();
  // The shorter side gets the 64 pixels asked for and the longer one keeps the ratio: 900 by 300
  // becomes 192 by 64.
  expect(copy).toMatchObject({ format: 'webp', width: 192, height: 64 });

  writeFileSync(file, 'BM'); // of a kind that only the browser reads
  expect(await ask(IPC_CHANNELS.IMAGE_GET_DATA, file, 64)).toBe('data:image/svg+xml;base64,Qk0=');
});

test('an image becomes a data URL', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'shown-'));
  // One letter is no picture in any format, so these calls show that without a size the bytes go
  // out undecoded.
  const show = (name: string) => {
    writeFileSync(join(folder, name), 'x');
    return ask(IPC_CHANNELS.IMAGE_GET_DATA, join(folder, name));
  };
  expect(await show('a.webp')).toBe('data:image/webp;base64,eA==');
  expect(await show('a.JPG')).toBe('data:image/png;base64,eA==');
  await expect(ask(IPC_CHANNELS.IMAGE_GET_DATA, join(folder, 'none.png'))).rejects.toThrow('ENOENT');
  await expect(ask(IPC_CHANNELS.IMAGE_GET_DATA, folder)).rejects.toThrow('This is no file');
  writeFileSync(join(folder, 'scan.png'), '');
  // truncateSync can also lengthen a file, which gives it 300,000,000 bytes without writing them
  // one by one.
  truncateSync(join(folder, 'scan.png'), 300_000_000);
  await expect(ask(IPC_CHANNELS.IMAGE_GET_DATA, join(folder, 'scan.png'))).rejects.toThrow('too large');
});
