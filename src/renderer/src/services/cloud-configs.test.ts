/*
 * Tests how the models of the cloud account get into the stored lists and out of them again.
 * `store` plays the saved settings and `cloudAnswer` the reply of the service: a test sets the
 * reply, pulls, and compares the ids in the store with the own entries that beforeEach put there.
 * Some tests also look at useModelLists, the copy that the window shows.
 */
import { beforeEach, expect, test } from 'vitest';

import {
  playedModel,
  playedProvider,
  type PlayedSettings,
  playSettings,
} from '../../../../tests/support/window/played-settings';
import type { ModelConfig } from '../../../shared/types/settings';
import { buildCloudConfigs, clearCloudConfigs, pullCloudAIConfig } from './cloud-configs';
import { changeModelLists, loadModelLists, useModelLists } from './model-lists';

let store: PlayedSettings;
let cloudAnswer: Promise<unknown>;

beforeEach(() => {
  store = playSettings({
    providers: [playedProvider('own')],
    models: [playedModel('mine', 'own')],
    defaultModelId: 'mine',
    cloudAuth: { status: 'signed_in', accessToken: 'token' },
  });
  // Reads `cloudAnswer` only when it is called, so a test can choose the reply later and change it
  // between two pulls.
  Object.assign(window.api, { cloudFetch: () => cloudAnswer });
  // This store outlives a test, so the lists of the one before would still be in it.
  useModelLists.setState({ providers: [], models: [], defaultModelId: '' });
});

const answerWith = (...models: object[]) => {
  cloudAnswer = Promise.resolve({ ok: true, status: 200, data: { config: { models } } });
};
const ids = (key: 'providers' | 'models') => (store[key] as { id: string }[]).map(({ id }) => id);

test('the answer of the service becomes one provider and its models', () => {
  // The second model has no name and takes its id. Being first is what makes a model primary and
  // default. The slash that ends the address must not be doubled.
  const answer = { config: { models: [{ id: 'a/large', name: 'Large' }, { id: 'small' }] } };
  const built = buildCloudConfigs(answer, 'https://cloud.test/', 'token');
  expect(built.provider).toMatchObject({ id: 'cloud-relay', baseURL: 'https://cloud.test/api/relay' });
  expect(built.models.map(({ id, name, role, isDefault }) => [id, name, role, isDefault])).toEqual([
    ['cloud-a/large', 'Large', 'primary', true],
    ['cloud-small', 'small', 'secondary', false],
  ]);
});

test('managed entries follow the own ones, are replaced by the next pull and go with the account', async () => {
  answerWith({ id: 'old' });
  await pullCloudAIConfig('https://cloud.test', 'token');
  answerWith({ id: 'new' });
  expect(await pullCloudAIConfig('https://cloud.test', 'token')).toBe(true);
  expect([ids('providers'), ids('models')]).toEqual([
    ['own', 'cloud-relay'],
    ['mine', 'cloud-new'],
  ]);
  expect(useModelLists.getState().models).toEqual(store.models);

  store.cloudAuth = { status: 'signed_out', accessToken: '' };
  await clearCloudConfigs();
  expect([ids('providers'), ids('models'), store.cloudAiConfig]).toEqual([['own'], ['mine'], null]);
});

test('a pull that ends after signing out writes nothing', async () => {
  // The executor of a promise runs at once, so `arrive` is the resolve function before the pull
  // starts. The reply then comes after the sign-out is saved, and the pull, which reads the
  // account again before it writes, finds nobody signed in.
  let arrive = (_answer: unknown) => {};
  cloudAnswer = new Promise((resolve) => (arrive = resolve));
  const pull = pullCloudAIConfig('https://cloud.test', 'token');
  store.cloudAuth = { status: 'signed_out', accessToken: '' };
  const clearing = clearCloudConfigs();
  arrive({ ok: true, status: 200, data: { config: { models: [{ id: 'late' }] } } });
  expect(await pull).toBe(false);
  await clearing;
  expect([ids('providers'), ids('models'), store.cloudAiConfig]).toEqual([['own'], ['mine'], null]);
});

// The first case stops before the lists are touched, the second inside the change, where
// buildCloudConfigs throws before new lists are returned.
test.each([
  [{ ok: false, status: 401, data: null }, 'Cloud AI config pull failed (401)'],
  [{ ok: true, status: 200, data: {} }, 'The cloud service sent no list of models'],
])('a pull that fails leaves the lists as they were', async (answer, message) => {
  cloudAnswer = Promise.resolve(answer);
  await expect(pullCloudAIConfig('https://cloud.test', 'token')).rejects.toThrow(message);
  expect([ids('providers'), ids('models')]).toEqual([['own'], ['mine']]);
});

test('a change meets what is stored, not what the window shows', async () => {
  // Nothing has been loaded yet, and somebody else has written meanwhile.
  store.models = [...(store.models as ModelConfig[]), playedModel('measured', 'own')];
  const add = (id: string) =>
    changeModelLists(({ models }) => ({ models: [...models, playedModel(id, 'own')] }));
  // Both start before either has ended; if each added to the same old list, one model would be
  // lost.
  await Promise.all([add('first'), add('second')]);
  expect(ids('models')).toEqual(['mine', 'measured', 'first', 'second']);
  expect(useModelLists.getState().models).toEqual(store.models);
});

test('lists that say the same stay the same objects', async () => {
  answerWith({ id: 'a' });
  await pullCloudAIConfig('https://cloud.test', 'token');
  const shown = useModelLists.getState();
  await pullCloudAIConfig('https://cloud.test', 'token');
  await loadModelLists();
  // toBe asks for the very same objects, although the second pull has built new ones from the same
  // answer.
  expect(useModelLists.getState().providers).toBe(shown.providers);
  expect(useModelLists.getState().models).toBe(shown.models);
});
