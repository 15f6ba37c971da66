/*
 * Checks the functions that build changes to the stored providers and models. Each call returns a
 * function, which is applied to a plain state here, so the bare change is compared and no settings
 * are written. The cases share one state, in which provider `a` owns `full`, the default, and `b`
 * owns `other`. The changes copy the lists instead of altering them, so one case cannot spoil the
 * state for the next.
 */
import { expect, test } from 'vitest';

import { playedModel, playedProvider } from '../../../../tests/support/window/played-settings';
import type { ModelConfig } from '../../../shared/types/settings';
import {
  addModels,
  deleteModel,
  deleteProvider,
  duplicateModel,
  editModel,
  restoreProvider,
  saveProvider,
} from './model-list-changes';

const full: ModelConfig = {
  ...playedModel('full', 'a'),
  role: 'secondary',
  contextWindow: 8000,
  supportsVision: true,
  kind: 'embedding',
  embeddingDims: 256,
  isCloud: true,
};
const stored = {
  providers: [playedProvider('a'), playedProvider('b')],
  models: [full, playedModel('other', 'b')],
  defaultModelId: 'full',
};
/**
 * Ids are random, so a matcher stands in for them; the cast lets it pass as a string.
 */
const newId = expect.any(String) as string;

test('chosen models follow the others in their order, with what is known of them', () => {
  const chosen = [
    { modelId: 'x', name: 'X', contextWindow: 0, supportsVision: false },
    { modelId: 'y', name: 'Y', contextWindow: 9, kind: 'embedding' as const },
  ];
  const plain = { id: newId, providerId: 'a', role: 'primary', isDefault: false };
  // The window of 0 is left out but the vision of false stays: `toStrictEqual` would also notice a
  // key holding undefined.
  const added = [
    { ...plain, modelId: 'x', name: 'X', supportsVision: false },
    { ...plain, modelId: 'y', name: 'Y', contextWindow: 9, kind: 'embedding' },
  ];
  expect(addModels('a', chosen)(stored)).toStrictEqual({ models: [...stored.models, ...added] });
  // With no models stored, the first added one becomes the default, and just that one.
  expect(addModels('a', chosen)({ ...stored, models: [] })).toStrictEqual({
    models: [{ ...added[0], isDefault: true }, added[1]],
  });
});

const { contextWindow, embeddingDims, ...without } = full;
test.each([
  [
    'lays the edits over what is stored',
    { name: 'New', kind: 'chat' as const },
    { ...full, name: 'New', kind: 'chat' },
  ],
  ['takes emptied fields away', { contextWindow: undefined, embeddingDims: undefined }, without],
  ['replaces numbers', { contextWindow: 9 }, { ...full, contextWindow: 9 }],
])('an edited model %s', (_, edits, edited) => {
  // Makes sure that `full` had both values, or taking them away would prove nothing.
  expect([contextWindow, embeddingDims]).toEqual([8000, 256]);
  expect(editModel('full', edits)(stored)).toStrictEqual({ models: [edited, stored.models[1]] });
});

test('a copy is a plain chat model', () => {
  const copy = { ...playedModel(newId, 'a'), modelId: 'full', name: 'full (Copy)', role: 'secondary' };
  expect(duplicateModel(full)(stored)).toStrictEqual({ models: [...stored.models, copy] });
});

test('the last model stays, unless its provider goes', () => {
  const last = { ...stored, models: [full] };
  expect(deleteModel('full')(stored)).toEqual({ models: [stored.models[1]] });
  // The change is empty, which is not the same as an empty list of models.
  expect(deleteModel('full')(last)).toEqual({});
  expect(deleteProvider('a')(last)).toEqual({ providers: [stored.providers[1]], models: [] });
});

test('a deletion can be taken back, and keeps what was added meanwhile', () => {
  // Deleting names no new default, so the test sets `other` itself; restoring must bring `full`
  // back as default.
  const without = { ...stored, ...deleteProvider('a')(stored), defaultModelId: 'other' };
  const meanwhile = { ...without, providers: [...without.providers, playedProvider('c')] };
  // The lists hold b and c by now; `a` goes back in at place 0, which gives a, b, c.
  expect(restoreProvider('a', stored)(meanwhile)).toEqual({
    ...stored,
    providers: [...stored.providers, playedProvider('c')],
  });
});

test('a known provider is replaced in its place, a new one comes last with its models', () => {
  const [a, b] = stored.providers;
  const edited = { ...a!, name: 'New' };
  expect(saveProvider(edited, [])(stored)).toEqual({ providers: [edited, b] });
  const added = saveProvider(playedProvider('c'), [{ modelId: 'x', name: 'X' }])(stored);
  expect(added.providers?.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  expect(added.models?.map(({ modelId, providerId }) => [modelId, providerId])).toEqual([
    ['full', 'a'],
    ['other', 'b'],
    ['x', 'c'],
  ]);
});
