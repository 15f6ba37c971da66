/*
 * These tests write a memory config into the settings store, some through the raw store and some
 * through the setter, and compare what the getter makes of it with the shared defaults. No memory
 * store is opened for this.
 */
import { expect, test } from 'vitest';

import { DEFAULT_MEMORY_SYSTEM_CONFIG as DEFAULTS } from '../../shared/default-settings';
import { setConfig } from '../settings/config-store';
import { getActiveEmbeddingModelId, getMemorySystemConfig, setMemorySystemConfig } from './memory-settings';

test.each([undefined, 'text', {}])('%j stored gives the defaults', (stored) => {
  setConfig('memorySystem', stored);
  expect(getMemorySystemConfig()).toEqual(DEFAULTS);
});

test('each stored block is merged with its defaults', () => {
  // A null counts as not stored, so the default folder name comes back. The blocks of `dream` that
  // are left out are filled in, too.
  setConfig('memorySystem', { enabled: true, memoryDirName: null, dream: { rem: { enabled: true } } });
  expect(getMemorySystemConfig()).toEqual({
    ...DEFAULTS,
    enabled: true,
    dream: { ...DEFAULTS.dream, rem: { ...DEFAULTS.dream.rem, enabled: true } },
  });
});

test('the minimum that earlier versions have stored gives way to the one of today, and any other stays', () => {
  const storing = (minScore: number) => {
    setMemorySystemConfig({ ...DEFAULTS, hybrid: { ...DEFAULTS.hybrid, minScore } });
    return getMemorySystemConfig().hybrid.minScore;
  };
  // 0.35 equals the former default and becomes 0.2, while 0.5 passes through unchanged.
  expect([0.35, 0.5].map(storing)).toEqual([0.2, 0.5]);
});

test('entries are embedded only while the memory is on and has a model', () => {
  const withModel = { ...DEFAULTS, embeddingModelId: 'm' };
  setMemorySystemConfig(withModel);
  // A model is stored here, but the defaults leave the memory off.
  expect(getActiveEmbeddingModelId(getMemorySystemConfig())).toBeNull();
  expect(getActiveEmbeddingModelId({ ...withModel, enabled: true })).toBe('m');
  expect(getActiveEmbeddingModelId({ ...DEFAULTS, enabled: true })).toBeNull();
});
