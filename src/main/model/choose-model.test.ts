/*
 * Checks which model is picked from the saved settings for chats, summaries and embeddings, and at
 * which provider a model name is looked up. The tests share one settings store, so each saves its
 * own models before it asks.
 */
import { expect, test } from 'vitest';

import type { ModelConfig, ProviderConfig } from '../../shared/types/settings';
import { getModels, saveModels, saveProviders, setDefaultModelId } from '../settings/config-store';
import {
  chooseChatModel,
  chooseModelAgain,
  chooseProviderOf,
  chooseSummaryModel,
  contextWindowOf,
  findEmbeddingModel,
} from './choose-model';

const model = (id: string, providerId: string, more: Partial<ModelConfig> = {}): ModelConfig => ({
  id,
  providerId,
  modelId: id,
  name: id,
  role: 'primary',
  isDefault: false,
  ...more,
});

test('a change of the default model applies to the next question, and summaries stay with the model of their conversation', () => {
  saveProviders([{ id: 'p' } as ProviderConfig]);
  saveModels([model('a', 'p', { isDefault: true }), model('b', 'p'), model('e', 'p', { kind: 'embedding' })]);
  expect([chooseChatModel()?.id, chooseSummaryModel()?.modelId]).toEqual(['a', 'a']);
  setDefaultModelId('b');
  expect([chooseChatModel()?.id, chooseSummaryModel()?.modelId]).toEqual(['b', 'b']);
  const own = { providerId: 'p', modelId: 'a' };
  // A conversation's own model is returned as it is, although the default is now "b".
  expect(chooseSummaryModel(own)).toBe(own);
  saveModels([...getModels(), model('s', 'p', { role: 'secondary' })]);
  // A secondary model takes over the summaries, even from the conversation's own model.
  expect(chooseSummaryModel(own)?.modelId).toBe('s');
  expect([findEmbeddingModel('e')?.id, findEmbeddingModel('a')]).toEqual(['e', undefined]);
});

// The chat's own provider wins if it lists the model. Another is chosen only if it lists the model
// and still exists, so "lost", listed at the deleted "gone", stays at "here".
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

test('a model counts at its own provider, though others have one of that name', () => {
  const here = { ...model('1', 'here'), modelId: 'm', contextWindow: 128_000 };
  saveModels([here, { ...here, id: '2', providerId: 'there', contextWindow: 8000 }]);
  const windows = [contextWindowOf('m', 'there'), contextWindowOf('m', 'here'), contextWindowOf('m')];
  // Without a provider the first model of that name counts, here the one with 128,000.
  expect(windows).toEqual([8000, 128_000, 128_000]);
  const again = [chooseModelAgain({ modelId: 'm', providerId: 'there' }), chooseModelAgain({ modelId: 'm' })];
  expect(again.map((one) => one?.id)).toEqual(['2', '1']);
});
