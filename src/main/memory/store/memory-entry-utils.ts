import { createHash } from 'node:crypto';

import type { MemoryEntry, MemoryState } from '../../../shared/types/memory';
import { tryTo } from '../../../shared/values';

export const MEMORY_STATES: readonly MemoryState[] = ['draft', 'active', 'pinned', 'stale', 'archived'];
export const DEFAULT_MEMORY_STATE: MemoryState = 'active';

export const MEMORY_CATEGORIES = [
  'project',
  'todo',
  'fleeting',
  'daily',
  'news',
  'books',
  'general',
  'preference',
] as const;

/** Identifies duplicates: equal texts have equal hashes. */
export const computeContentHash = (text: string): string =>
  createHash('sha256').update(text, 'utf8').digest('hex').slice(0, 16);

/** Token estimate by bytes, for stored counts and the recall budget. Chats use `estimateTokens` instead. */
export const estimateTokenCount = (text: string | null | undefined): number =>
  Math.ceil(Buffer.byteLength(text ?? '', 'utf8') / 4);

export const isValidMemoryState = (value: unknown): value is MemoryState =>
  MEMORY_STATES.includes(value as MemoryState);

export const normalizeMemoryState = (value: unknown): MemoryState =>
  isValidMemoryState(value) ? value : DEFAULT_MEMORY_STATE;

/** A new memory with the default values. */
export const newMemoryEntry = (
  entry: Pick<MemoryEntry, 'id' | 'content' | 'category' | 'source' | 'created_at' | 'updated_at'> &
    Partial<MemoryEntry>,
): MemoryEntry => ({
  provenance: null,
  layer: 'semantic',
  score: 0.5,
  recall_count: 0,
  enabled: true,
  last_recalled_at: null,
  expires_at: null,
  metadata: null,
  content_hash: null,
  token_count: 0,
  summary: null,
  parent_id: null,
  state: DEFAULT_MEMORY_STATE,
  file_path: null,
  conflict_with: null,
  content_updated_at: entry.updated_at,
  note_path: null,
  ...entry,
});

/**
 * The date of a text for its note, with the hash of the text: other programs and people change the text without
 * changing this date. Undefined when `updated_at` says the same.
 */
export const formatTextDate = ({
  content,
  updated_at,
  content_updated_at,
}: Pick<MemoryEntry, 'content' | 'updated_at' | 'content_updated_at'>): string | undefined =>
  content_updated_at === updated_at
    ? undefined
    : tryTo(() => `${new Date(content_updated_at).toISOString()} ${computeContentHash(content)}`);

/** Undefined when there is none, or when it belongs to another text; then `updated_at` counts. */
export function parseTextDate(value: unknown, content: string): number | undefined {
  if (typeof value !== 'string') return undefined;
  const [date = '', hash] = value.split(' ');
  return hash === computeContentHash(content) ? Date.parse(date) || undefined : undefined;
}

/** The summary and the conflicts belong to the old text. */
export const withText = (entry: MemoryEntry, content: string, content_updated_at: number): MemoryEntry =>
  content === entry.content
    ? entry
    : { ...entry, content, content_updated_at, summary: null, conflict_with: null, file_path: null };

/** Keeps the order of the entries. */
export function groupByCategory<Entry extends Pick<MemoryEntry, 'category'>>(
  entries: readonly Entry[],
): Map<string, Entry[]> {
  const groups = new Map<string, Entry[]>();
  for (const entry of entries) {
    const group = groups.get(entry.category);
    if (group) group.push(entry);
    else groups.set(entry.category, [entry]);
  }
  return groups;
}
