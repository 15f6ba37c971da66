/*
 * Sends requests to the search settings handlers the way the window does and checks their answers.
 * The settings are cleared before each test, so that only the built-in presets are listed.
 * Connection tests run against a local server, and the installer of preset skills is replaced by a
 * function with a fixed result.
 */
import { beforeEach, expect, test } from 'vitest';

import { playServer } from '../../../tests/support/played-server';
import type { DesktopWindow } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { SearchProviderList } from '../../shared/types/search';
import type { SearchProviderConfig } from '../../shared/types/settings';
import { answerRequest } from '../ipc/handle';
import { getSearchConfig, setConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { registerWebSearchHandlers } from './handlers';

// Three installed skills and one error become "Updated 3 skills, 1 errors" in the last test.
registerWebSearchHandlers(async () => ({
  installed: ['a', 'b', 'c'],
  skipped: [],
  errors: [{ skill: 'd', error: 'unreadable' }],
  sourceDir: '/presets',
}));
/**
 * The window is an empty object, so a handler that called one of its methods would fail here.
 */
const ask = (channel: string, ...args: unknown[]) => answerRequest({} as DesktopWindow, channel, args);
const list = () => ask(IPC_CHANNELS.SEARCH_GET_PROVIDERS) as Promise<SearchProviderList>;
const save = (provider: Partial<SearchProviderConfig>) => ask(IPC_CHANNELS.SEARCH_SAVE_PROVIDER, provider);

/**
 * Valid as it stands, even without an address or a key: the first test saves it. The tests below
 * spread changes over it, so a refusal must come from the change.
 */
const mine = { id: 'mine', name: 'Mine', providerType: 'custom', baseURL: '', apiKey: '' } as const;
beforeEach(() => setConfig('search', null));

test('presets stay in their place when they are saved, and come back when they are deleted', async () => {
  const presets = (await list()).providers;
  expect(presets.map(({ id }) => id)).toEqual(['bocha', 'metaso', 'exa', 'brave', 'jina']);
  expect(presets.every(({ apiKey, enabled, isDefault }) => !apiKey && !enabled && !isDefault)).toBe(true);

  // A key of spaces is trimmed to nothing, so this provider stays disabled.
  await save({ ...mine, apiKey: ' ' });
  // Sent with `enabled: false`, as the preset was listed, yet it comes back enabled: having a key
  // decides. The spaces around name and key are removed.
  await save({ ...presets[2], name: ' Exa ', apiKey: ' key ' });
  await ask(IPC_CHANNELS.SEARCH_SET_DEFAULT, 'exa');
  const { providers, defaultProviderId } = await list();
  expect(defaultProviderId).toBe('exa');
  expect(providers.map(({ id, enabled, isDefault }) => [id, enabled, isDefault])).toEqual([
    ['bocha', false, false],
    ['metaso', false, false],
    ['exa', true, true],
    ['brave', false, false],
    ['jina', false, false],
    ['mine', false, false],
  ]);
  expect(providers[2]).toMatchObject({ name: 'Exa', apiKey: 'key' });

  expect(await ask(IPC_CHANNELS.SEARCH_DELETE_PROVIDER, 'exa')).toEqual({ success: true });
  // Deleting a preset only drops what was saved over it. It returns to third place without its
  // key, is no longer the default, and the user's own provider stays at the end.
  expect(await list()).toMatchObject({ defaultProviderId: '', providers: [...presets, { id: 'mine' }] });
});

test.each([
  [{ name: '' }, 'Provider id and name are required'],
  [{ baseURL: 'ftp://x.test' }, 'baseURL must use http or https protocol'],
  [{ baseURL: 'x' }, 'Invalid baseURL format'],
])('a provider with %j is not saved', async (changes, message) => {
  expect(await save({ ...mine, ...changes })).toEqual({ success: false, message });
  // Presets are added when the list is requested and are not stored, so the saved configuration is
  // really empty.
  expect(getSearchConfig().providers).toEqual([]);
});

// A 404 counts as connected, because the server did answer and a base address need not have a page
// of its own. A 403 means that the key was not accepted.
test.each([
  [404, { success: true, message: 'Connected to Mine (HTTP 404)' }],
  [403, { success: false, message: 'Authentication failed: HTTP 403' }],
])('a connection test with the HTTP status %i reports what that means', async (status, outcome) => {
  const { address, requests } = await playServer({ status });
  // The slashes at the end are removed before the request: "/v1//" arrives as "/v1". The provider
  // is tested as passed, without being saved first.
  const provider = { ...mine, baseURL: `${address}/v1//`, apiKey: 'k' };
  expect(await ask(IPC_CHANNELS.SEARCH_TEST_PROVIDER, provider)).toEqual(outcome);
  expect(requests).toMatchObject([{ method: 'HEAD', url: '/v1', headers: { authorization: 'Bearer k' } }]);
});

test('a connection test without a response fails with a message', async () => {
  // Hides the `test` of vitest within this function.
  const test = (baseURL: string) => ask(IPC_CHANNELS.SEARCH_TEST_PROVIDER, { ...mine, baseURL });
  expect(await test('')).toEqual({ success: false, message: 'No baseURL configured for this provider.' });
  // Normally nothing listens on port 1, so the connection is refused at once. The wording of the
  // cause may vary, so the pattern only demands that there is one.
  expect(await test('http://127.0.0.1:1')).toEqual({
    success: false,
    message: expect.stringMatching(/^Connection failed: .+/),
  });
});

test('the preset skills are reinstalled for a vault', async () => {
  setVaultPath('');
  expect(await ask(IPC_CHANNELS.SEARCH_RESET_PRESET_SKILLS)).toEqual({
    success: false,
    message: 'Vault path not configured.',
  });
  setVaultPath('/vault');
  // One skill that fails does not make the whole update fail; it is only counted in the message.
  expect(await ask(IPC_CHANNELS.SEARCH_RESET_PRESET_SKILLS)).toMatchObject({
    success: true,
    message: 'Updated 3 skills, 1 errors',
    installed: ['a', 'b', 'c'],
  });
});
