import { expect, test } from 'vitest';

import type { ModelConfig, ProviderConfig } from '../../shared/types/settings';
import { saveModels, saveProviders, setDefaultModelId } from '../settings/config-store';
import { chooseChatModel, chooseProviderOf, chooseSummaryModel, findEmbeddingModel } from './choose-model';

const model = (id: string, providerId: string, more: Partial<ModelConfig> = {}): ModelConfig => ({
  id,
  providerId,
  modelId: id,
  name: id,
  role: 'primary',
  isDefault: false,
  ...more,
});

test('a change of the default model applies to the next question', () => {
  saveProviders([{ id: 'p' } as ProviderConfig]);
  saveModels([model('a', 'p', { isDefault: true }), model('b', 'p'), model('e', 'p', { kind: 'embedding' })]);
  expect([chooseChatModel()?.id, chooseSummaryModel()?.id]).toEqual(['a', 'a']);
  setDefaultModelId('b');
  expect([chooseChatModel()?.id, chooseSummaryModel()?.id]).toEqual(['b', 'b']);
  expect([findEmbeddingModel('e')?.id, findEmbeddingModel('a')]).toEqual(['e', undefined]);
});

test.each([
  ['here', 'both', 'here'],
  ['here', 'there-only', 'there'],
  ['here', 'in-no-list', 'here'],
  ['here', 'lost', 'here'], // its own provider has been deleted
])('a chat with %j asks for the model %j at %j', (providerId, name, chosen) => {
  saveProviders([{ id: 'here' } as ProviderConfig, { id: 'there' } as ProviderConfig]);
  const there = { ...model('1', 'there'), modelId: 'both' };
  saveModels([
    there,
    { ...there, id: '2', providerId: 'here' },
    model('there-only', 'there'),
    model('lost', 'gone'),
  ]);
  expect(chooseProviderOf(name, providerId)).toBe(chosen);
});
