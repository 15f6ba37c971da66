/*
 * Checks that the preset table works as a lookup by base URL, and that the lookup compares whole
 * strings, case and final slash included.
 */
import { expect, test } from 'vitest';

import { ALL_PROVIDER_PRESETS, matchProviderPreset, PROVIDER_PRESETS } from './model-presets';

test('every preset can be told by its base URL and has a model to begin with', () => {
  for (const preset of PROVIDER_PRESETS) {
    expect(preset.baseURL, preset.id).toMatch(/^https:\/\/\S+[^/]$/);
    expect(preset.popularModels, preset.id).toContain(preset.defaultModelId);
    // `toBe` compares identity: if two presets shared a base URL, the second would get the first
    // one back and fail here.
    expect(matchProviderPreset(preset.baseURL)).toBe(preset);
  }
  const domestic = ALL_PROVIDER_PRESETS.filter(({ region }) => region === 'cn');
  // The domestic count is taken from the longer list, but the custom preset is `global` and does
  // not add to it.
  expect([PROVIDER_PRESETS.length, domestic.length]).toEqual([15, 11]);
});

test.each([
  ['https://open.bigmodel.cn/api/paas/v4', 'glm'],
  ['https://open.bigmodel.cn/api/coding/paas/v4', 'glm-coding'],
  ['https://api.openai.com/v1/', undefined],
  ['https://API.openai.com/v1', undefined],
  ['', undefined],
])('%j belongs to %s', (baseURL, id) => expect(matchProviderPreset(baseURL)?.id).toBe(id));
