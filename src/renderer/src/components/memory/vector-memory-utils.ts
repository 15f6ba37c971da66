import type { MemoryItem } from '../../../../shared/types/memory';
import type { MemorySystemConfig, ModelConfig } from '../../../../shared/types/settings';

/** What the memory settings and the memory screen work out from their lists. */

export const DREAM_SOURCE_PREFIX = 'dream-';

/** A model without a kind is a chat model. */
export const selectEmbeddingModels = (models: readonly ModelConfig[]): ModelConfig[] =>
  models.filter(({ kind }) => kind === 'embedding');

export const canEnableMemorySystem = (models: readonly ModelConfig[]): boolean =>
  selectEmbeddingModels(models).length > 0;

/** By the id, unlike the source groups: what a consolidation extracts has the id of a memory saved by the agent. */
export const isDreamMemoryEntry = (id: string): boolean => id.startsWith(DREAM_SOURCE_PREFIX);

export interface MemoryStatus {
  enabled: boolean;
  embeddingModelId: string;
  /** Empty without a model. */
  embeddingModelName: string;
  dims: number | null;
  total: number;
  dreamCount: number;
  enabledCount: number;
  disabledCount: number;
}

export function summarizeMemoryStatus(
  config: Pick<MemorySystemConfig, 'enabled' | 'embeddingModelId'> | null,
  entries: readonly MemoryItem[],
  models: readonly ModelConfig[],
): MemoryStatus {
  const embeddingModelId = config?.embeddingModelId ?? '';
  const model = embeddingModelId ? models.find(({ id }) => id === embeddingModelId) : undefined;
  const enabledCount = entries.filter(({ enabled }) => enabled).length;
  return {
    enabled: config?.enabled ?? false,
    embeddingModelId,
    embeddingModelName: model?.name ?? '',
    dims: model?.embeddingDims ?? null,
    total: entries.length,
    dreamCount: entries.filter(({ id }) => isDreamMemoryEntry(id)).length,
    enabledCount,
    disabledCount: entries.length - enabledCount,
  };
}

export type SourceGroup = 'user' | 'dream' | 'agent' | 'import' | 'other';

export function sourceGroupOf(source: string): SourceGroup {
  if (source.startsWith(DREAM_SOURCE_PREFIX)) return 'dream';
  return source === 'user' || source === 'agent' || source === 'import' ? source : 'other';
}

export function groupMemoriesBySource(
  entries: readonly Pick<MemoryItem, 'source'>[],
): Record<SourceGroup | 'total', number> {
  const counts = { total: entries.length, user: 0, dream: 0, agent: 0, import: 0, other: 0 };
  for (const { source } of entries) counts[sourceGroupOf(source)] += 1;
  return counts;
}

export function countByLayer(
  entries: readonly Pick<MemoryItem, 'layer'>[],
): Record<'pinned' | 'semantic' | 'none', number> {
  const counts = { pinned: 0, semantic: 0, none: 0 };
  for (const { layer } of entries) counts[layer === 'pinned' || layer === 'semantic' ? layer : 'none'] += 1;
  return counts;
}

/** A provenance is the id of a conversation, a colon, and the id of a message. */
export function parseProvenanceConversationId(provenance: string | undefined): string | null {
  const colon = provenance?.indexOf(':') ?? -1;
  return provenance && colon > 0 ? provenance.slice(0, colon) : null;
}

export function groupByProvenanceConversation<Item extends Pick<MemoryItem, 'provenance'>>(
  entries: readonly Item[],
): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const entry of entries) {
    const id = parseProvenanceConversationId(entry.provenance);
    if (id === null) continue;
    const group = groups.get(id);
    if (group) group.push(entry);
    else groups.set(id, [entry]);
  }
  return groups;
}
