import type { MemoryItem } from '../../../../shared/types/memory';
import { type SourceGroup, sourceGroupOf } from './vector-memory-utils';

export interface MemoryFilter {
  source: SourceGroup | 'all';
  layer: 'pinned' | 'semantic' | 'all';
}

export const filterMemories = (
  memories: readonly MemoryItem[],
  { source, layer }: MemoryFilter,
): MemoryItem[] =>
  memories.filter(
    (memory) =>
      (source === 'all' || sourceGroupOf(memory.source) === source) &&
      (layer === 'all' || memory.layer === layer),
  );

/** The button for other sources goes with the last memory from one, and so does its filter. */
export const possibleFilter = (filter: MemoryFilter, memories: readonly MemoryItem[]): MemoryFilter =>
  filter.source !== 'other' || memories.some(({ source }) => sourceGroupOf(source) === 'other')
    ? filter
    : { ...filter, source: 'all' };
