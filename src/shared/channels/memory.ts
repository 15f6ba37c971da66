/*
 * Manages stored memories: editing them, finding them by query, rebuilding their index, running
 * the dream job and testing embedding models. Everything is a request, so the state of a dream run
 * has to be asked for.
 */
import { request } from '../channel';
import type {
  DreamRunAnswer,
  DreamStatus,
  EmbeddingTestAnswer,
  HybridHit,
  MemoryItem,
  RecalledMemory,
} from '../types/memory';
import type { MemorySystemConfig } from '../types/settings';

/**
 * Search and recall both take a query but answer with different types, so one cannot stand in for
 * the other. Update and toggle may answer null, create may not. Migration and the dimension probe
 * can carry an error inside a normal answer; a promise that resolves is therefore no proof of
 * success.
 */
export const MEMORY_CHANNELS = {
  MEMORY_LIST: request<[], MemoryItem[]>('memory:list'),
  MEMORY_CREATE: request<[item: MemoryItem], MemoryItem>('memory:create'),
  MEMORY_UPDATE: request<[id: string, partial: Partial<MemoryItem>], MemoryItem | null>('memory:update'),
  MEMORY_DELETE: request<[id: string], void>('memory:delete'),
  MEMORY_TOGGLE: request<[id: string], MemoryItem | null>('memory:toggle'),
  MEMORY_BULK_CREATE: request<[items: MemoryItem[]], MemoryItem[]>('memory:bulk-create'),
  MEMORY_GET_CONTEXT: request<[], string>('memory:get-context'),
  MEMORY_SEARCH: request<[query: string], HybridHit[]>('memory:search'),
  MEMORY_RECALL: request<[query: string], RecalledMemory[]>('memory:recall'),
  MEMORY_REINDEX: request<[], { total: number; embedded: number }>('memory:reindex'),
  MEMORY_DREAM_RUN: request<[], DreamRunAnswer>('memory:dream-run'),
  MEMORY_DREAM_STATUS: request<[], DreamStatus>('memory:dream-status'),
  MEMORY_GET_CONFIG: request<[], MemorySystemConfig>('memory:get-config'),
  MEMORY_SET_CONFIG: request<[config: MemorySystemConfig], MemorySystemConfig>('memory:set-config'),
  MEMORY_MIGRATE_FROM_JSON: request<[], { migrated: number; error?: string }>('memory:migrate-from-json'),
  EMBEDDING_TEST: request<[modelId: string], EmbeddingTestAnswer>('embedding:test'),
  EMBEDDING_PROBE_DIMS: request<[modelId: string], { dims: number | null; error?: string }>(
    'embedding:probe-dims',
  ),
};
