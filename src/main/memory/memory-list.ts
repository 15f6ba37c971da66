import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';

import { readPlainFileSync } from '../../platform/files';
import type { MemoryItem } from '../../shared/types/memory';
import { isRecord, parseRecord, tryTo } from '../../shared/values';
import { computeContentHash } from './store/memory-entry-utils';

/**
 * JSON list of all memories, for other programs: its format is fixed. It is written from the rows, and read in only when a
 * person asks for it, or when this program has never written it.
 */
export interface MemoryStore {
  version: number;
  /** In the order of their creation. */
  memories: MemoryItem[];
  lastUpdated: number;
}

export const getMemoriesDir = (vaultPath: string): string => join(vaultPath, '.marigrove', 'memories');

export const getListPath = (vaultPath: string): string => join(getMemoriesDir(vaultPath), 'store.json');

const readText = (path: string): string => tryTo(() => readPlainFileSync(path).toString('utf8')) ?? '';

function parse(text: string): MemoryItem[] | undefined {
  const memories = parseRecord(text)?.memories;
  return Array.isArray(memories) ? (memories.filter(isRecord) as unknown[] as MemoryItem[]) : undefined;
}

const hasText = ({ id, content }: MemoryItem): boolean =>
  typeof id === 'string' && typeof content === 'string' && content.trim() !== '';

/** The memories in the list, and its hash. A missing or damaged file reads as an empty one. */
export function readList(vaultPath: string): { memories: MemoryItem[]; hash?: string } {
  const text = readText(getListPath(vaultPath));
  return { memories: (parse(text) ?? []).filter(hasText), hash: text ? computeContentHash(text) : undefined };
}

export interface RenderedList {
  text: string;
  /** Whether the file says something else. */
  isNew: boolean;
  /** The text of the file, when another program has written it and no memory says the same. */
  lost?: string;
}

/** `written` is the hash of the list as the program has last written it. */
export function renderList(path: string, written: string | undefined, memories: MemoryItem[]): RenderedList {
  const before = readText(path);
  const listed = parse(before);
  if (isDeepStrictEqual(listed, memories)) return { text: before, isNew: false };
  const store: MemoryStore = { version: 1, memories, lastUpdated: Date.now() };
  const known = new Set(memories.map(({ content }) => content));
  const isKnown = listed?.every((item) => !hasText(item) || known.has(item.content)) ?? before === '';
  const isLost = !isKnown && computeContentHash(before) !== written;
  return { text: JSON.stringify(store, null, 2), isNew: true, lost: isLost ? before : undefined };
}
