/*
 * Checks the way from a stored model to text fields and back to edits, and the guess at a context
 * window written in thousands. Each row of the first table lays typed fields over those of a model
 * and names the edits that differ from a common base.
 */
import { expect, test } from 'vitest';

import { playedModel } from '../../../../../../tests/support/window/played-settings';
import type { ModelConfig } from '../../../../../shared/types/settings';
import { meantContextWindow, type ModelFields, toEdits, toFields } from './model-fields';

const chat: ModelConfig = { ...playedModel('m', 'p'), contextWindow: 8000 };
const embedding: ModelConfig = { ...playedModel('e', 'p'), kind: 'embedding', embeddingDims: 256 };

// Blanks are trimmed and fractions cut, so ' 9000.7 ' becomes 9000.
test.each<[string, ModelConfig, Partial<ModelFields>, object]>([
  ['nothing changed', chat, {}, { contextWindow: 8000 }],
  ['a new number', chat, { contextWindow: ' 9000.7 ' }, { contextWindow: 9000 }],
  ['a number as some write it', chat, { contextWindow: '2e5' }, { contextWindow: 200_000 }],
  ['an emptied field', chat, { contextWindow: ' ' }, { contextWindow: undefined }],
  ['zero', chat, { contextWindow: '0' }, {}],
  ['less than zero', chat, { contextWindow: '-5' }, {}],
  ['no number', chat, { contextWindow: '?' }, {}],
  ['a field that was always empty', playedModel('m', 'p'), {}, {}],
  ['emptied dimensions', embedding, { embeddingDims: '' }, { kind: 'embedding', embeddingDims: undefined }],
  ['an embedding model that turns to chat', embedding, { kind: 'chat', embeddingDims: '' }, {}],
  [
    'a chat model that turns to embedding',
    chat,
    { kind: 'embedding', embeddingDims: '9' },
    { kind: 'embedding', contextWindow: 8000, embeddingDims: 9 },
  ],
])('%s', (_, model, typed, edits) => {
  // `toStrictEqual` tells a key set to undefined from a missing one: an emptied field yields
  // `contextWindow: undefined`, while '0', '-5' or '?' yields no such key.
  expect(toEdits(model, { ...toFields(model), ...typed, name: ' New ' })).toStrictEqual({
    name: 'New',
    role: 'primary',
    supportsVision: false,
    kind: 'chat',
    ...edits,
  });
});

// A small number is taken as thousands, 128 as 128,000, but 4096 is left as it is.
test.each([
  ['128', 128_000],
  ['1000', 1_000_000],
  ['4096', undefined],
  ['0', undefined],
  ['', undefined],
])('the context window %j may mean %j', (contextWindow, meant) => {
  expect(meantContextWindow({ ...toFields(chat), contextWindow })).toBe(meant);
  // The same text raises no doubt for an embedding model.
  expect(meantContextWindow({ ...toFields(embedding), contextWindow })).toBeUndefined();
});
