import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { readPlainFileSync, setAside, writeFileAtomicSync } from '../../platform/files';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { isRecord, messageOf, parseRecord, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { requireVaultPath } from '../vault/current-vault';
import { makeFolder } from '../vault/files/vault-folder';
import { getMemoryVault } from './store/memory-db';

/**
 * JSON list of the memories that were added on the memory screen. Other programs read it, so its format is fixed. It is
 * written from the rows; while the database cannot be opened, it takes the changes itself.
 */
export interface MemoryStore {
  version: number;
  /** In insertion order. */
  memories: MemoryItem[];
  lastUpdated: number;
  /** Deleted while the database could not be opened; its rows go as soon as it can. */
  deletedIds?: string[];
}

/** The list as it was last read or written. Reading thousands of memories at each change would block the windows. */
let cached: { version: string; store: MemoryStore } | undefined;

export function getMemoriesDir(): string {
  const folder = memoriesFolder();
  makeFolder(folder);
  return folder;
}

export const getStorePath = (): string => join(memoriesFolder(), 'store.json');

const memoriesFolder = (): string => join(getMemoryVault() ?? requireVaultPath(), '.marigrove', 'memories');

/** A missing or damaged file reads as an empty store. */
export const loadStore = (): MemoryStore =>
  readStore(getStorePath()) ?? { version: 1, memories: [], lastUpdated: Date.now() };

export function saveStore(store: MemoryStore): void {
  getMemoriesDir();
  const path = getStorePath();
  if (existsSync(path) && !readStore(path)) {
    log.scope('memory').warn('The list of memories was damaged and is kept as', setAside(path));
  }
  const saved = { ...store, lastUpdated: Date.now() };
  writeFileAtomicSync(path, JSON.stringify(saved, null, 2));
  cached = { version: versionOf(path), store: saved };
}

function readStore(path: string): MemoryStore | undefined {
  const version = versionOf(path);
  if (cached?.version === version) return cached.store;
  const stored = parseRecord(tryTo(() => readPlainFileSync(path).toString('utf8')) ?? '');
  if (!Array.isArray(stored?.memories)) return undefined;
  const store = {
    ...(stored as unknown as MemoryStore),
    memories: stored.memories.filter(isRecord) as never,
  };
  cached = { version, store };
  return store;
}

/** Changes whenever another program writes the file. */
export const listVersion = (): string => versionOf(getStorePath());

function versionOf(path: string): string {
  const stats = statSync(path, { bigint: true, throwIfNoEntry: false });
  return `${path} ${stats?.ino} ${stats?.mtimeNs} ${stats?.size}`;
}

/**
 * Writes the items of changed memories, and removes those of deleted ones. A failure is only logged, because the rows are
 * the record.
 */
export function updateItems(
  changed: readonly MemoryEntry[],
  { added = [], deleted = [] }: { added?: readonly MemoryItem[]; deleted?: readonly string[] } = {},
): void {
  const entries = new Map(changed.map((entry) => [entry.id, entry]));
  const store = loadStore();
  const replaced = [...deleted, ...added.map(({ id }) => id)];
  const isAffected = ({ id }: MemoryItem) => entries.has(id) || deleted.includes(id);
  if (added.length === 0 && !store.memories.some(isAffected)) return;
  const memories = [...store.memories.filter(({ id }) => !replaced.includes(id)), ...added].map((item) =>
    withChanges(item, entries.get(item.id)),
  );
  try {
    saveStore({ ...store, memories });
  } catch (error) {
    log.scope('memory').warn(`The list of memories could not be written: ${messageOf(error)}`);
  }
}

function withChanges(item: MemoryItem, entry: MemoryEntry | undefined): MemoryItem {
  if (!entry) return item;
  const { content, category, enabled, updated_at: updatedAt } = entry;
  return { ...item, content, category, enabled, updatedAt };
}
