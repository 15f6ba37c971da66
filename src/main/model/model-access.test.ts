/*
 * Checks how a setting becomes the access and the record for a model call, and what fills its
 * gaps. The tests share one config store: the providers are saved once at the top, and the last
 * test changes the models and the default step by step, so its order matters.
 */
import { expect, test } from 'vitest';

import type { ModelConfig, ProviderConfig } from '../../shared/types/settings';
import { saveModels, saveProviders, setDefaultModelId } from '../settings/config-store';
import { buildCustomModel, resolveDreamChatModel, resolveProviderConfig } from './model-access';

/**
 * The slashes at the end stay in the access but are cut from the record. A provider that is not
 * enabled still resolves.
 */
const provider = { id: 'p', baseURL: 'https://x.test/v1//', apiKey: 'key', enabled: false } as ProviderConfig;
const setting = { providerId: 'p', modelId: 'big' };
const saved = (models: Partial<ModelConfig>[]) => saveModels(models as ModelConfig[]);
saveProviders([provider, { ...provider, id: 'empty', baseURL: '', apiKey: '' }]);

test('a model record and its access come from one setting', () => {
  expect(resolveProviderConfig(setting)).toEqual({
    apiKey: 'key',
    baseURL: 'https://x.test/v1//',
    modelName: 'big',
  });
  expect(buildCustomModel(setting)).toEqual({
    id: 'big',
    name: 'big',
    api: 'openai-completions',
    provider: 'marigrove-custom',
    baseUrl: 'https://x.test/v1',
    reasoning: false,
    input: ['text'],
    cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    contextWindow: 128_000,
    maxTokens: 16_000,
  });
  const seeing = buildCustomModel({ ...setting, contextWindow: 32_000, supportsVision: true });
  expect(seeing).toMatchObject({ contextWindow: 32_000, maxTokens: 16_000, input: ['text', 'image'] });
  // Values of the wrong type: the string '9' gives way to the default window, and the string
  // 'true' is not the boolean, so there is no image input.
  const damaged = { ...setting, contextWindow: '9', supportsVision: 'true' } as never;
  expect(buildCustomModel(damaged)).toMatchObject({ contextWindow: 128_000, input: ['text'] });
});

// 'gone' was never saved, and 'empty' has blank fields; both must end at the same fallbacks.
test.each(['gone', 'empty'])('a model of the provider %j gets the router and no key', (providerId) => {
  expect(resolveProviderConfig({ providerId, modelId: 'm' }).apiKey).toBe('');
  expect(buildCustomModel({ providerId, modelId: 'm' }).baseUrl).toMatch(/^https:\/\/.*\/api\/v1$/);
});

test('memories are consolidated by the default model, else by the first, else not at all', () => {
  saved([]);
  expect(resolveDreamChatModel()).toBeNull();
  // 'a' and 'b' are ids of stored records, by which the default is set. The resulting record bears
  // the endpoint's name as its id, here 'big' or 'small'.
  saved([
    { id: 'a', ...setting },
    { id: 'b', ...setting, modelId: 'small' },
  ]);
  setDefaultModelId('b');
  expect(resolveDreamChatModel()?.id).toBe('small');
  setDefaultModelId('removed');
  expect(resolveDreamChatModel()?.id).toBe('big');
  // A record without a `modelId` cannot be called, so it counts as no model.
  saved([{ id: 'a', providerId: 'p' }]);
  expect(resolveDreamChatModel()).toBeNull();
});
