import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { readPlainFileSync, setAside, writeFileAtomicSync } from '../../platform/files';
import { replaceById } from '../../shared/replace-by-id';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { isRecord, parseRecord, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { requireVaultPath } from '../vault/current-vault';
import { makeFolder } from '../vault/files/vault-folder';

/** JSON list of the memories that were added on the memory screen. Older versions had no other store. */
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

function memoriesFolder(): string {
  const vaultPath = requireVaultPath();
  return join(vaultPath, '.marigrove', 'memories');
}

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
function versionOf(path: string): string {
  const stats = statSync(path, { bigint: true, throwIfNoEntry: false });
  return `${path} ${stats?.ino} ${stats?.mtimeNs} ${stats?.size}`;
}

/** Updates the list after a note was edited; otherwise the memory screen would write the old text back. */
export function updateStoredItem({ id, content, category, enabled }: MemoryEntry): void {
  const store = loadStore();
  const item = store.memories.find((stored) => stored.id === id);
  if (!item) return;
  const memories = replaceById(store.memories, { ...item, content, category, enabled });
  try {
    saveStore({ ...store, memories });
  } catch (error) {
    log.scope('memory').warn(`The list of memories keeps the old text of ${id}:`, error);
  }
}
