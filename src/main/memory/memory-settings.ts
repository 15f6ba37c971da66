import { DEFAULT_MEMORY_SYSTEM_CONFIG as DEFAULTS } from '../../shared/default-settings';
import type { MemorySystemConfig } from '../../shared/types/settings';
import { isRecord } from '../../shared/values';
import { store } from '../settings/config-store';

const KEY = 'settings.memorySystem';

/** Complete whatever is stored: each block is laid over its own defaults. Values are taken as they are. */
export function getMemorySystemConfig(): MemorySystemConfig {
  const stored = store.get(KEY);
  if (!isRecord(stored)) return structuredClone(DEFAULTS);
  const dream = isRecord(stored.dream) ? stored.dream : {};
  return {
    ...over(DEFAULTS, {
      enabled: stored.enabled,
      embeddingModelId: stored.embeddingModelId,
      injectionTokenBudget: stored.injectionTokenBudget,
      memoryDirName: stored.memoryDirName,
    }),
    hybrid: over(DEFAULTS.hybrid, stored.hybrid),
    dream: {
      light: over(DEFAULTS.dream.light, dream.light),
      extract: over(DEFAULTS.dream.extract, dream.extract),
      rem: over(DEFAULTS.dream.rem, dream.rem),
      deep: over(DEFAULTS.dream.deep, dream.deep),
      archive: over(DEFAULTS.dream.archive, dream.archive),
    },
  };
}

export const setMemorySystemConfig = (config: MemorySystemConfig): void => store.set(KEY, config);

/** How a search weighs its hits. */
export function getHybridFuseOpts({ hybrid }: MemorySystemConfig) {
  const { vectorWeight, textWeight, minScore, maxResults, recencyHalfLifeDays } = hybrid;
  return { vectorWeight, textWeight, minScore, maxResults, recencyHalfLifeDays };
}

/** Null while the memory is off, so that nothing is embedded then. */
export const getActiveEmbeddingModelId = (config: MemorySystemConfig): string | null =>
  (config.enabled && config.embeddingModelId) || null;

function over<T extends object>(defaults: T, stored: unknown): T {
  const present = Object.entries(isRecord(stored) ? stored : {}).filter(([, value]) => value != null);
  return { ...defaults, ...Object.fromEntries(present) };
}
