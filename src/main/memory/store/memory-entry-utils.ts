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

const DATES = /\d{4}-\d\d?-\d\d?|\d{4}年\d\d?月\d\d?日|\d\d? [A-Z][a-z]+ \d{4}|[A-Z][a-z]+ \d\d?, \d{4}/g;
/** With a single date, this comes again or has no end. */
const GOES_ON = /\b(every|each|yearly|annual|birthday|(from|since|starting)( on)? \d{4})|每|生日|\d日? ?起/i;
const DAY_MS = 86_400_000;

/**
 * Whether a plan is over: the days that it names were ahead when it was written, and are past. It can still be recalled, but
 * is no longer what matters about the user.
 */
export function isPastPlan(
  { category, content, content_updated_at }: Pick<MemoryEntry, 'category' | 'content' | 'content_updated_at'>,
  now: number,
): boolean {
  const days = (content.match(DATES) ?? []).map((day) =>
    Date.parse(day.replace(/[年月]/g, '-').replace('日', '')),
  );
  if (category !== 'todo' || days.length === 0 || (days.length === 1 && GOES_ON.test(content))) return false;
  // Two days after it, it can still be asked about as of now, in every time zone.
  return days.every((day) => day > content_updated_at - DAY_MS && day < now - 2 * DAY_MS);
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
