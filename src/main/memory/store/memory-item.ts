/*
 * Converts memories between the stored entry, with snake_case fields and nulls, and the camelCase
 * item that the memory screen and other programs use. Both outward conversions go through
 * `entryToMemoryItem`, so a renamed field is mapped there once.
 */
import type { MemoryEntry, MemoryItem } from '../../../shared/types/memory';
import { booleanOr, numberOr, textOr, withoutAbsent } from '../../../shared/values';
import { newMemoryEntry } from './memory-entry-utils';

const VALID_SOURCES = ['agent', 'user', 'import', 'dream-light', 'dream-rem', 'dream-deep'];

/** Fills in fields that a list written by another program may lack. */
export function memoryItemToEntry(item: MemoryItem): MemoryEntry {
  // The remaining fields get the defaults of `newMemoryEntry`; `content_updated_at` takes the
  // value of `updated_at`.
  return newMemoryEntry({
    id: item.id,
    content: item.content,
    category: textOr(item.category, 'general'),
    source: VALID_SOURCES.includes(item.source) ? item.source : 'import',
    enabled: booleanOr(item.enabled, true),
    created_at: numberOr(item.createdAt, Date.now()),
    updated_at: numberOr(item.updatedAt, Date.now()),
    metadata: item.metadata ?? null,
  });
}

/** The columns for the memory screen. */
export type ShownEntry = Pick<
  MemoryEntry,
  | 'id'
  | 'content'
  | 'category'
  | 'source'
  | 'provenance'
  | 'layer'
  | 'recall_count'
  | 'enabled'
  | 'created_at'
  | 'updated_at'
  | 'last_recalled_at'
  | 'metadata'
>;

export const entryToMemoryItem = (entry: ShownEntry): MemoryItem =>
  withoutAbsent({
    id: entry.id,
    content: entry.content,
    category: entry.category,
    source: entry.source,
    createdAt: entry.created_at,
    updatedAt: entry.updated_at,
    enabled: entry.enabled,
    metadata: entry.metadata ?? undefined,
    layer: entry.layer,
    recallCount: entry.recall_count,
    provenance: entry.provenance ?? undefined,
    lastRecalledAt: entry.last_recalled_at ?? undefined,
  });

/** Without what the list of other programs has no place for. */
export function entryToListItem(entry: MemoryEntry): MemoryItem {
  // The way back through `memoryItemToEntry` loses the omitted fields: an entry with
  // `recall_count` 7 returns with 0, and its layer becomes 'semantic'.
  const { id, content, category, source, createdAt, updatedAt, enabled, metadata } = entryToMemoryItem(entry);
  // Destructuring turns missing metadata into an undefined property again, hence the second
  // `withoutAbsent`.
  return withoutAbsent({ id, content, category, source, createdAt, updatedAt, enabled, metadata });
}
