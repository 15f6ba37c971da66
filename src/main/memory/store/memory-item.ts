import type { MemoryEntry, MemoryItem } from '../../../shared/types/memory';
import { booleanOr, numberOr, textOr, withoutAbsent } from '../../../shared/values';
import { formatTextDate, newMemoryEntry, parseTextDate, withText } from './memory-entry-utils';

const VALID_SOURCES = ['agent', 'user', 'import', 'dream-light', 'dream-rem', 'dream-deep'];

/** Fills in fields that a list written by another program may lack. */
export function memoryItemToEntry(item: MemoryItem): MemoryEntry {
  const updated_at = numberOr(item.updatedAt, Date.now());
  return newMemoryEntry({
    id: item.id,
    content: item.content,
    category: textOr(item.category, 'general'),
    source: VALID_SOURCES.includes(item.source) ? item.source : 'import',
    enabled: booleanOr(item.enabled, true),
    created_at: numberOr(item.createdAt, Date.now()),
    updated_at,
    content_updated_at: parseTextDate(item.contentUpdatedAt, item.content) ?? updated_at,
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

/** A person has emptied its note to forget it. */
export const isEmptied = ({ content }: Pick<MemoryItem, 'content'>): boolean => String(content).trim() === '';

/** The item of a changed memory. */
export function withChanges(item: MemoryItem, entry: MemoryEntry): MemoryItem {
  const { content, category, enabled, updated_at: updatedAt } = entry;
  return withoutAbsent({
    ...item,
    content,
    category,
    enabled,
    metadata: entry.metadata ?? item.metadata,
    updatedAt,
    contentUpdatedAt: formatTextDate(entry),
  });
}

/** The memory with what its item has newer. Of equal dates the item counts: other programs change it and keep the date. */
export function withItem(row: MemoryEntry | null | undefined, item: MemoryItem): MemoryEntry {
  const entry = memoryItemToEntry(item);
  if (!row) return entry;
  const { content, content_updated_at } = entry.content_updated_at >= row.content_updated_at ? entry : row;
  const { category, enabled, updated_at } = entry.updated_at >= row.updated_at ? entry : row;
  return { ...withText(row, content, content_updated_at), category, enabled, updated_at };
}

const differs = (one: MemoryEntry, other: MemoryEntry): boolean =>
  (['content', 'category', 'enabled'] as const).some((key) => one[key] !== other[key]);

/**
 * Compares an item of the list with the row that it was written from. It is "newer" when another program has changed it,
 * and "older" when the program ended before the item could be written.
 */
export function compareItem(
  item: MemoryItem,
  row: MemoryEntry | null | undefined,
): 'same' | 'newer' | 'older' {
  if (!row || differs(withItem(row, item), row)) return 'newer';
  return differs(memoryItemToEntry(item), row) ? 'older' : 'same';
}
