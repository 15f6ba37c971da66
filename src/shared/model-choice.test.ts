/*
 * Pins down the order in which a model is chosen, for chatting and for secondary work. Each table
 * row gives the models, the id of the default one and the id that must come out. The models are
 * built by one helper and share a single provider, so a row shows just what matters to it.
 */
import { expect, test } from 'vitest';

import { chatModelOf, secondaryModelOf } from './model-choice';
import type { ModelConfig, ProviderConfig } from './types/settings';

/**
 * The cast hides the absent fields: code under test that reads more than the id gets undefined
 * here.
 */
const providers = [{ id: 'p' } as ProviderConfig];
/**
 * Record id and endpoint name differ on purpose ("b" and "b-name"), so a row shows which of them
 * matched. `more` comes last and can override both.
 */
const model = (id: string, more: Partial<ModelConfig> = {}): ModelConfig => ({
  id,
  providerId: 'p',
  modelId: `${id}-name`,
  name: id,
  role: 'primary',
  isDefault: false,
  ...more,
});
const a = model('a');
const b = model('b');
const embedding = model('e', { kind: 'embedding', role: 'secondary' });
/**
 * Its provider is not in `providers`, as after a deletion.
 */
const gone = model('gone', { providerId: 'deleted', role: 'secondary' });

// An unusable wish falls back to the default model, then to the flagged one, then to one that can
// chat. A model without its provider is still taken when nothing else is left, an embedding model
// never.
test.each<[string, string | undefined, ModelConfig[], defaultModelId: string, string | undefined]>([
  ['a record id', 'b', [a, b], 'a', 'b'],
  ["an endpoint's name", 'b-name', [a, b], 'a', 'b'],
  ['a name that two providers have, one of them for the default model', 'x', [a, b], 'b', 'b'],
  ['a record id that is also the name of another model', 'b', [model('a', { modelId: 'b' }), b], 'a', 'b'],
  ['a deleted model', 'c', [a, b], 'b', 'b'],
  ['an embedding model', 'e', [embedding, a, b], 'b', 'b'],
  ['a model without its provider', 'gone', [gone, a, b], 'b', 'b'],
  ['nothing', '', [a, b], 'b', 'b'],
  [
    'nothing, after the flagged model has lost its place',
    undefined,
    [model('a', { isDefault: true }), b],
    'b',
    'b',
  ],
  ['nothing, while no model is the default', undefined, [a, model('b', { isDefault: true })], '', 'b'],
  ['nothing, while the default model embeds', undefined, [embedding, a], 'e', 'a'],
  ['nothing, while the default model has lost its provider', undefined, [gone, a], 'gone', 'a'],
  ['nothing, while no provider is left', undefined, [gone], '', 'gone'],
  ['nothing, without a chat model', undefined, [embedding], 'e', undefined],
])('who wants %s', (_case, wanted, models, defaultModelId, chosen) => {
  // "x" gives all models of the row the same endpoint name, so the default "b" has to win over
  // "a", which comes first.
  const named = wanted === 'x' ? models.map((one) => ({ ...one, modelId: 'x' })) : models;
  expect(chatModelOf({ providers, models: named, defaultModelId }, wanted)?.id).toBe(chosen);
});

const small = model('small', { role: 'secondary' });
const flagged = model('flagged', { role: 'secondary', isDefault: true });

// The default model wins even over a flagged one, provided that it is secondary itself.
test.each<[string, ModelConfig[], defaultModelId: string, string | undefined]>([
  ['the first', [a, small, model('later', { role: 'secondary' })], 'a', 'small'],
  ['the flagged one', [a, small, flagged], 'a', 'flagged'],
  ['the default model', [a, flagged, small], 'small', 'small'],
  ['none that embeds or has lost its provider', [a, embedding, gone], 'a', undefined],
])('of the secondary models %s is taken', (_case, models, defaultModelId, chosen) => {
  expect(secondaryModelOf({ providers, models, defaultModelId })?.id).toBe(chosen);
});
