import { DEFAULT_MEMORY_SYSTEM_CONFIG as DEFAULTS } from '../../shared/default-settings';
import { memoryFolderOf } from '../../shared/memory-folder';
import type { MemorySystemConfig } from '../../shared/types/settings';
import { isRecord } from '../../shared/values';
import { store } from '../settings/config-store';

const KEY = 'settings.memorySystem';

/** The default of earlier versions, which they have stored. A question seldom comes so near to the memory that answers it. */
const FORMER_MIN_SCORE = 0.35;

/** Merges each stored block with its defaults, so the result is always complete. Values are not validated. */
export function getMemorySystemConfig(): MemorySystemConfig {
  const stored = store.get(KEY);
  if (!isRecord(stored)) return structuredClone(DEFAULTS);
  const dream = isRecord(stored.dream) ? stored.dream : {};
  const hybrid = withDefaults(DEFAULTS.hybrid, stored.hybrid);
  if (hybrid.minScore === FORMER_MIN_SCORE) hybrid.minScore = DEFAULTS.hybrid.minScore;
  return {
    ...withDefaults(DEFAULTS, {
      enabled: stored.enabled,
      embeddingModelId: stored.embeddingModelId,
      injectionTokenBudget: stored.injectionTokenBudget,
      memoryDirName: stored.memoryDirName,
    }),
    hybrid,
    dream: {
      light: withDefaults(DEFAULTS.dream.light, dream.light),
      extract: withDefaults(DEFAULTS.dream.extract, dream.extract),
      rem: withDefaults(DEFAULTS.dream.rem, dream.rem),
      deep: withDefaults(DEFAULTS.dream.deep, dream.deep),
      archive: withDefaults(DEFAULTS.dream.archive, dream.archive),
    },
  };
}

/** Where the notes of the memory lie, relative to the vault. */
export const getMemoryFolder = (): string => memoryFolderOf(getMemorySystemConfig());

export const setMemorySystemConfig = (config: MemorySystemConfig): void => store.set(KEY, config);

/** Weights and limits of the hybrid search. */
export function getHybridFuseOpts({ hybrid }: MemorySystemConfig) {
  const { vectorWeight, textWeight, minScore, maxResults, recencyHalfLifeDays } = hybrid;
  return { vectorWeight, textWeight, minScore, maxResults, recencyHalfLifeDays };
}

/** Null while the memory is off, so that nothing is embedded then. */
export const getActiveEmbeddingModelId = (config: MemorySystemConfig): string | null =>
  (config.enabled && config.embeddingModelId) || null;

function withDefaults<T extends object>(defaults: T, stored: unknown): T {
  const present = Object.entries(isRecord(stored) ? stored : {}).filter(([, value]) => value != null);
  return { ...defaults, ...Object.fromEntries(present) };
}
