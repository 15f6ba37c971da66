import { startOf } from '../../../shared/cut-text';
import { readProperties, splitEntries, splitNote } from '../../../shared/frontmatter';
import type { MemoryEntry, MemoryState } from '../../../shared/types/memory';
import { tryTo } from '../../../shared/values';
import { quoteForYaml } from '../../vault/notes/yaml-text';
import { formatTextDate, groupByCategory, newMemoryEntry, parseTextDate } from '../store/memory-entry-utils';

/** Format and file names of the Markdown notes, in which people can read and edit the memories. */

const FM_ORDER = [
  'id',
  'category',
  'source',
  'layer',
  'state',
  'score',
  'recall_count',
  'content_hash',
  'token_count',
  'created_at',
  'updated_at',
  'content_updated_at',
  'last_recalled_at',
  'expires_at',
  'provenance',
  'parent_id',
  'summary',
  'conflict_with',
  'enabled',
] as const;

/** Properties that may hold any text, such as "Deadline: Friday", which other programs read only in quotes. */
const TEXTS = new Set<string>(['id', 'category', 'source', 'provenance', 'parent_id', 'summary']);

/** The notes about all memories, which are written but never read. */
export const AGGREGATES = ['MEMORY.md', 'USER.md', 'INDEX.md'];
const SLUG_CHARS = 24;
const TITLE_CHARS = 40;
const NOT_IN_NAMES = /[\\/:*?"<>|\n\r\t\0]+/g;

export const isAggregate = (fileName: string): boolean =>
  AGGREGATES.some((name) => name.toLowerCase() === fileName.toLowerCase());

/** Whether a note contains the quote line of an aggregate note. One of that name may be the person's own. */
export const isGenerated = (text: string): boolean => /^> .*Marigrove AI.*自动/m.test(text);

/** `added` contains the frontmatter lines that a person has added, such as tags. */
export function entryToMarkdown(entry: MemoryEntry, added: readonly string[] = []): string {
  const values: Record<(typeof FM_ORDER)[number], string> = {
    id: entry.id,
    category: entry.category,
    source: entry.source,
    layer: entry.layer,
    state: entry.state ?? 'active',
    score: String(entry.score ?? 0.5),
    recall_count: String(entry.recall_count ?? 0),
    content_hash: entry.content_hash ?? '',
    token_count: String(entry.token_count ?? 0),
    created_at: toIso(entry.created_at),
    updated_at: toIso(entry.updated_at),
    content_updated_at: formatTextDate({ ...entry, content: asInNote(entry.content) }) ?? '',
    last_recalled_at: toIso(entry.last_recalled_at),
    expires_at: toIso(entry.expires_at || null),
    provenance: entry.provenance ?? '',
    parent_id: entry.parent_id ?? '',
    summary: entry.summary ?? '',
    conflict_with: JSON.stringify(entry.conflict_with ?? []),
    enabled: String(entry.enabled),
  };
  const lines = FM_ORDER.filter((key) => key !== 'content_updated_at' || values[key]).map(
    (key) => `${key}: ${TEXTS.has(key) ? String(quoteForYaml(values[key])) : values[key]}`,
  );
  return ['---', ...lines, ...added, '---', '', entry.content, ''].join('\n');
}

/** Parses a note leniently. Without frontmatter the id is empty. `known` has the dates for a note that tells none. */
export function parseMemoryMarkdown(text: string, known: Dates = emptyEntry()): MemoryEntry {
  const note = splitNote(text);
  const properties = readProperties(note.properties, (value) => value);
  const fields = new Map([...properties].map(([key, value]) => [key, String(value)]));
  const number = (key: string, missing: number) => {
    const value = fields.get(key);
    return value === undefined ? missing : Number(value) || 0;
  };
  const textOrNull = (key: string) => fields.get(key) || null;
  const enabled = fields.get('enabled');
  const content = note.properties === '' ? note.body.trim() : asInNote(note.body);
  const updated_at = toTime(fields.get('updated_at')) ?? known.updated_at;
  return newMemoryEntry({
    id: fields.get('id') ?? '',
    content,
    category: fields.get('category') ?? 'general',
    source: fields.get('source') ?? 'import',
    layer: fields.get('layer') ?? 'semantic',
    state: (fields.get('state') ?? 'active') as MemoryState,
    score: number('score', 0.5),
    recall_count: number('recall_count', 0),
    content_hash: textOrNull('content_hash'),
    token_count: number('token_count', 0),
    created_at: toTime(fields.get('created_at')) ?? known.created_at,
    updated_at,
    content_updated_at: parseTextDate(fields.get('content_updated_at'), content) ?? updated_at,
    last_recalled_at: toTime(fields.get('last_recalled_at')),
    expires_at: toTime(fields.get('expires_at')),
    provenance: textOrNull('provenance'),
    parent_id: textOrNull('parent_id'),
    summary: textOrNull('summary'),
    conflict_with: idsIn(properties.get('conflict_with')),
    enabled: enabled === undefined || enabled === 'true' || enabled === '1',
  });
}

type Dates = Pick<MemoryEntry, 'created_at' | 'updated_at'>;

function emptyEntry(): MemoryEntry {
  const now = Date.now();
  return newMemoryEntry({
    id: '',
    content: '',
    category: 'general',
    source: 'import',
    created_at: now,
    updated_at: now,
  });
}

/** Frontmatter lines of properties that the program does not write, such as tags. */
export function findAddedProperties(text: string): string[] {
  let isOurs = true;
  const added = splitEntries(splitNote(text).properties).filter(({ key }) => {
    if (key) isOurs = (FM_ORDER as readonly string[]).includes(key);
    return !isOurs;
  });
  return added.map((entry) => entry.text.replaceAll('\r\n', '\n').replace(/\n$/, ''));
}

/**
 * Normalizes line breaks as writing and reading a note does, to compare a text with it. Without the lookbehind, thousands
 * of blank lines would take seconds.
 */
export const asInNote = (text: string): string =>
  text
    .replaceAll('\r\n', '\n')
    .replace(/^\n+/, '')
    .replace(/(?<!\n)\n+$/, '');

/** File name from the beginning of the text. Without leading dots, which would make it a hidden file. */
export function slugifyContent(content: string, contentHash: string | null): string {
  const readable = startOf(content.replace(NOT_IN_NAMES, ' ').trim(), SLUG_CHARS)
    .replace(/\s+/g, '-')
    .replace(/^\.+/, '')
    .trim();
  return `${readable || 'memory'}-${contentHash || 'nohash'}`;
}

/** Relative to the memory folder, with "/" on every system. */
export const entryToRelPath = ({
  content,
  content_hash,
  category,
  state,
}: Pick<MemoryEntry, 'content' | 'content_hash' | 'category' | 'state'>): string =>
  `${state === 'archived' ? '_archive' : category}/${slugifyContent(content, content_hash)}.md`;

export interface IndexEntry {
  category: string;
  summary: string;
  entryIds: string[];
  titles: string[];
}

export interface AggregatePayload {
  pinned: MemoryEntry[];
  prefs: MemoryEntry[];
  indexEntries: IndexEntry[];
}

/** Content of the aggregate notes. Expects the entries with the newest change first. */
export function aggregate(entries: readonly MemoryEntry[]): AggregatePayload {
  const kept = entries.filter(({ state }) => state !== 'archived');
  const categories = groupByCategory(kept);
  return {
    pinned: kept.filter(({ state }) => state === 'pinned'),
    prefs: categories.get('preference') ?? [],
    indexEntries: [...categories].map(([category, members]) => ({
      category,
      summary: `${members.length} 条记忆`,
      entryIds: members.map(({ id }) => id),
      titles: members.map(({ content }) => startOf(content, TITLE_CHARS)),
    })),
  };
}

export const buildMemoryMd = (pinned: readonly MemoryEntry[]): string =>
  headed(
    'Memory',
    '由 Marigrove AI Dream Deep 自动维护（pinned 常驻层）。请勿手动编辑，下次 Deep 会重新生成；要修改请编辑各条记忆的笔记。',
    pinned.map(({ content }) => content).join('\n§\n'),
  );

export const buildUserMd = (preferences: readonly MemoryEntry[]): string =>
  headed(
    'User Profile',
    '由 Marigrove AI Dream Deep 自动维护。用户偏好/习惯/技术栈画像。',
    preferences.map(({ content }) => `- ${content}`).join('\n'),
  );

export const buildIndexMd = (entries: readonly IndexEntry[]): string =>
  headed(
    'Memory Index',
    'Marigrove AI 记忆摘要索引（自动生成，勿手动编辑）。',
    entries
      .map(({ category, summary, titles }) =>
        [`## ${category}`, '', summary, ...titles.map((title) => `  - ${title}`)].join('\n'),
      )
      .join('\n\n'),
  );

const headed = (title: string, note: string, text: string): string => `# ${title}\n\n> ${note}\n\n${text}\n`;

const toIso = (time: number | null): string =>
  time == null ? '' : (tryTo(() => new Date(time).toISOString()) ?? '');

function toTime(text = ''): number | null {
  const time = Date.parse(text);
  return Number.isNaN(time) ? null : time;
}

function idsIn(value: string | string[] = []): string[] | null {
  const ids = [value].flat().filter(Boolean);
  return ids.length > 0 ? ids : null;
}
