/*
 * Checks the pure helpers behind the memory settings and the memory screen: choosing embedding
 * models, summing up the status, counting by source and layer, and grouping by conversation. The
 * inputs are small literals, so each expected number can be counted by hand.
 */
import { expect, test } from 'vitest';

import { playedModel } from '../../../../../tests/support/window/played-settings';
import type { MemoryItem } from '../../../../shared/types/memory';
import {
  canEnableMemorySystem,
  countByLayer,
  groupByProvenanceConversation,
  groupMemoriesBySource,
  parseProvenanceConversationId,
  selectEmbeddingModels,
  summarizeMemoryStatus,
} from './vector-memory-utils';

/**
 * A complete memory with plain defaults; a test names only the fields that matter to it.
 */
const item = (id: string, changes: Partial<MemoryItem> = {}): MemoryItem => ({
  id,
  content: '',
  category: 'general',
  source: 'user',
  createdAt: 0,
  updatedAt: 0,
  enabled: true,
  ...changes,
});
const vectors = { ...playedModel('v', 'p'), kind: 'embedding' as const, embeddingDims: 4096 };

test('only models of the kind "embedding" embed; one without a kind is a chat model', () => {
  const models = [playedModel('c', 'p'), vectors, { ...playedModel('d', 'p'), kind: 'chat' as const }];
  expect(selectEmbeddingModels(models)).toEqual([vectors]);
  expect(canEnableMemorySystem(models)).toBe(true);
  // toSpliced(1, 1) takes out the vectors model and leaves two chat models, one without a kind, so
  // the system cannot be enabled.
  expect(canEnableMemorySystem(models.toSpliced(1, 1))).toBe(false);
});

test('the status names the model, also when that is deleted or the settings cannot be read', () => {
  // Both entries have the source 'user'. That dreamCount is still 1 shows that the status goes by
  // the id.
  const entries = [item('manual-1'), item('dream-light-a', { enabled: false })];
  const counts = { total: 2, dreamCount: 1, enabledCount: 1, disabledCount: 1 };
  const nameless = { embeddingModelName: '', dims: null, ...counts };
  const on = { enabled: true, embeddingModelId: 'v' };
  expect(summarizeMemoryStatus(on, entries, [vectors])).toEqual({
    ...on,
    embeddingModelName: 'v',
    dims: 4096,
    ...counts,
  });
  // The chosen id is kept although no model has it; only the name and the dimensions fall back.
  expect(summarizeMemoryStatus(on, entries, [])).toEqual({ ...on, ...nameless });
  // Without a config the model is not looked up, but the entries are still counted.
  expect(summarizeMemoryStatus(null, entries, [vectors])).toEqual({
    enabled: false,
    embeddingModelId: '',
    ...nameless,
  });
});

test('memories are counted by who made them, and by layer', () => {
  // 'manual' is no known source and 'dream' lacks the hyphen of the prefix, so these two make up
  // other: 2.
  const sources = ['user', 'dream-light', 'dream-rem', 'agent', 'import', 'manual', 'dream'];
  expect(groupMemoriesBySource(sources.map((source) => ({ source })))).toEqual({
    total: 7,
    user: 1,
    dream: 2,
    agent: 1,
    import: 1,
    other: 2,
  });
  // A missing layer and an unknown one both count as none.
  const layers = ['pinned', 'semantic', 'semantic', undefined, 'else'];
  expect(countByLayer(layers.map((layer) => ({ layer })))).toEqual({ pinned: 1, semantic: 2, none: 2 });
});

// The first colon ends the id, so 'a:b:c' gives 'a'. A colon at the very start would leave an
// empty id and gives null, as does a text without one.
test.each([
  ['conv-123:msg-456', 'conv-123'],
  ['a:b:c', 'a'],
  [':b', null],
  ['noColon', null],
  ['', null],
  [undefined, null],
])('the provenance %j names the conversation %j', (provenance, id) =>
  expect(parseProvenanceConversationId(provenance)).toBe(id),
);

test('memories are grouped by the conversation that they come from', () => {
  // The fourth entry has no provenance and must appear in no group. The spread Map also pins the
  // order: conversations as they are first met, entries as they were given.
  const [a, b, c, d] = ['convA:1', 'convB:1', 'convA:2', undefined].map((provenance) => ({ provenance }));
  expect([...groupByProvenanceConversation([a!, b!, c!, d!])]).toEqual([
    ['convA', [a, c]],
    ['convB', [b]],
  ]);
});
