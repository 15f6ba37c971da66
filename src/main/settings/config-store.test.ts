/*
 * Runs the settings accessors against the one store that `config-store` exports. Values go in raw
 * through `setConfig`, or through a setter, and are then compared in two views: what the typed
 * getter answers and what `getConfig` finds stored. Keeping these views apart matters, because a
 * getter may repair what it returns but must leave a damaged record as it was stored. The store
 * outlives the single test, so `settings` is put back to its defaults before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import {
  DEFAULT_GOAL_SETTINGS,
  DEFAULT_PET_CONFIG,
  DEFAULT_SEARCH_CONFIG,
  DEFAULT_SETTINGS,
} from '../../shared/default-settings';
import type { AppSettings, ImageProviderConfig, ModelConfig } from '../../shared/types/settings';
import * as config from './config-store';

const model = (id: string): ModelConfig => ({
  id,
  providerId: 'p',
  modelId: id,
  name: id,
  role: 'primary',
  isDefault: false,
});

beforeEach(() => config.store.set('settings', DEFAULT_SETTINGS));

test('every typed getter replaces invalid values, but does not change them on disk', () => {
  // Texts are not converted: '5000' is no number, so the threshold falls back to 100_000, and
  // 'true' is no boolean, so the mode stays off. A list loses just its invalid members: ['bash',
  // 3] is read as ['bash'].
  const cases: [key: keyof AppSettings, stored: unknown, read: () => unknown, answer: unknown][] = [
    ['theme', 'light', config.getTheme, 'light'],
    ['theme', 'blue', config.getTheme, 'system'],
    ['colorTheme', 'linear', config.getColorTheme, 'linear'],
    ['colorTheme', '', config.getColorTheme, 'reredorid'],
    ['bashYoloMode', 'true', config.getBashYoloMode, false],
    ['subagentEnabled', true, config.getSubagentEnabled, true],
    ['disabledBuiltinTools', ['bash', 3], config.getDisabledBuiltinTools, ['bash']],
    ['disabledBuiltinTools', 'bash', config.getDisabledBuiltinTools, []],
    ['autoCompactTokenThreshold', '5000', config.getAutoCompactTokenThreshold, 100_000],
    ['goal', { enabled: false }, config.getGoalSettings, { enabled: false }],
    ['goal', 3, config.getGoalSettings, DEFAULT_GOAL_SETTINGS],
    ['models', undefined, config.getModels, []],
    ['defaultModelId', undefined, config.getDefaultModelId, ''],
  ];
  for (const [key, stored, read, answer] of cases) {
    config.setConfig(key, stored);
    // The key is part of both sides so that a failure names the row.
    expect([key, read()]).toEqual([key, answer]);
    // Storing undefined removes the value, which `getConfig` then reports as null.
    expect(config.getConfig(key)).toEqual(stored ?? null);
  }
});

// False, 0 and '' are real values. `getConfig` must use `??` for its null, since `||` would turn
// all three into null.
test.each<[keyof AppSettings, unknown, unknown]>([
  ['cloudAuth', undefined, null],
  ['bashYoloMode', false, false],
  ['zoomFactor', 0, 0],
  ['canvasDir', '', ''],
])('getConfig gives what was stored and null for nothing: %s', (key, stored, answer) => {
  if (stored !== undefined) config.setConfig(key, stored);
  expect(config.getConfig(key)).toBe(answer);
});

test('an invalid list of providers is replaced by an empty one when the store is opened', async () => {
  config.setConfig('providers', 'text');
  // Without the reset, the import would return the module that is already loaded, and the code
  // that runs at opening would not run again.
  vi.resetModules();
  const reopened = await import('./config-store');
  expect(reopened.getConfig('providers')).toEqual([]);
});

test('saving models keeps a default model that exists', () => {
  config.saveModels([model('a'), model('b')]);
  expect(config.getDefaultModelId()).toBe('a');
  config.saveModels([model('c'), model('a')]);
  // 'a' is still in the list, so it stays the default although 'c' now comes first.
  expect(config.getDefaultModelId()).toBe('a');
  config.saveModels([model('c')]);
  // 'a' is gone, so the first remaining model takes over.
  expect(config.getDefaultModelId()).toBe('c');
  config.saveModels([]);
  // An empty list leaves the old id in place instead of clearing it.
  expect(config.getDefaultModelId()).toBe('c');
  const embedding = { ...model('e'), kind: 'embedding' as const };
  config.saveModels([embedding]); // cannot chat
  expect(config.getDefaultModelId()).toBe('');
  config.saveModels([embedding, model('d')]);
  // The embedding model is passed over although it is first.
  expect(config.getDefaultModelId()).toBe('d');
});

test('a missing section is stored as its defaults, once; a damaged one is repaired in what is read', () => {
  config.setConfig('pet', undefined);
  // This call also writes the defaults, so it has to come before the check of the stored value.
  expect(config.getPetConfig()).toEqual(DEFAULT_PET_CONFIG);
  expect(config.getConfig('pet')).toEqual(DEFAULT_PET_CONFIG);

  const damaged = { enabled: 'yes', petType: 'codex', old: 1 };
  config.setConfig('pet', damaged);
  // 'yes' is no boolean and gives way to the default, the valid `petType` stays, and the unknown
  // field `old` is dropped.
  expect(config.getPetConfig()).toEqual({ ...DEFAULT_PET_CONFIG, petType: 'codex' });
  expect(config.getConfig('pet')).toEqual(damaged);

  // A text is no record, so it counts as missing and is overwritten, unlike the damaged record
  // above.
  config.setConfig('search', 'text');
  expect(config.getSearchConfig()).toEqual(DEFAULT_SEARCH_CONFIG);
  expect(config.getConfig('search')).toEqual(DEFAULT_SEARCH_CONFIG);
});

test('section setters merge their values into the stored section', () => {
  config.setLangfuseConfig({ publicKey: 'pk', userId: 'me' });
  config.setLangfuseConfig({ enabled: true });
  expect(config.getLangfuseConfig()).toMatchObject({ enabled: true, publicKey: 'pk', userId: 'me' });

  config.setPetConfig({ importedPetPaths: ['a', 'b', 'a', 5 as never] });
  // No paths are given here, so the cleaned list from the call before has to survive.
  config.setPetConfig({ enabled: true });
  expect(config.getPetConfig()).toMatchObject({ enabled: true, importedPetPaths: ['a', 'b'] });

  // This provider lacks `providerType` and `providerId`; the setter fills them in before storing,
  // which is why the raw value is checked.
  const early = { id: 'i', name: 'Early', apiKey: 'k' } as ImageProviderConfig;
  config.setImageGenConfig({ providers: [early], defaultProviderId: 'i', outputSubdir: ' pics ' });
  expect(config.getConfig('imageGen')).toEqual({
    providers: [{ ...early, providerType: 'openai-compatible', providerId: '' }],
    defaultProviderId: 'i',
    outputSubdir: 'pics',
  });
  config.setImageGenConfig({ providers: [], defaultProviderId: '', outputSubdir: '  ' });
  expect(config.getImageGenConfig().outputSubdir).toBe('images');
});
