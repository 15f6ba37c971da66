import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join, relative } from 'node:path';
import { isDeepStrictEqual } from 'node:util';

import {
  changeSharedJson,
  copiesOf,
  fileState,
  listFolder,
  readPlainFileSync,
  readSharedJson,
  type SharedJson,
  rememberOwnChange,
  writeFileAtomicSync,
} from '../../platform/files';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { isRecord, messageOf, parseRecord, textList, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { requireVaultPath } from '../vault/current-vault';
import { askGit } from '../vault/files/ask-git';
import { makeFolder } from '../vault/files/vault-folder';
import { isUndecided } from './notes/git-busy';
import { getMemoryVault } from './store/memory-db';
import { memoryItemToEntry, withChanges, withItem } from './store/memory-item';

/**
 * JSON list of the memories that were added on the memory screen, and of all deleted ones. Other programs read it, so its
 * format is fixed. It is written from the rows; while the database cannot be opened, it takes the changes itself.
 */
export interface MemoryStore {
  version: number;
  /** In insertion order. */
  memories: MemoryItem[];
  lastUpdated: number;
  /** Kept for good, so that no other computer brings a deleted memory back. */
  deletedIds?: string[];
  /** Times of the deletions, in epoch milliseconds, by id. Other programs write only the ids. */
  deletedAt?: Record<string, unknown>;
}

/** Times of deletions by id; infinite when another program has not written it. */
export type Deletions = ReadonlyMap<string, number>;

const logger = log.scope('memory');

/** The list as it was last read or written. Reading thousands of memories at each change would block the windows. */
let cached: { version: string; store: MemoryStore; isSingle: boolean } | undefined;

export function getMemoriesDir(): string {
  const folder = memoriesFolder();
  makeFolder(folder);
  return folder;
}

export const getStorePath = (): string => join(memoriesFolder(), 'store.json');

const memoriesFolder = (): string => join(getMemoryVault() ?? requireVaultPath(), '.marigrove', 'memories');

/** Holds an empty file for each deletion, "ID TIME". Git takes these, while it cannot join the lists of two computers. */
const deletionsFolder = (): string => join(memoriesFolder(), 'deleted');

const readDeletionFiles = (names = listFolder(deletionsFolder()).map(({ name }) => name)): Deletions =>
  new Map(
    names.flatMap((name) => {
      const [id = '', time] = name.split(' ');
      const deletedAt = Number(time);
      return tryTo(() => (deletedAt ? [[decodeURIComponent(id), deletedAt] as const] : [])) ?? [];
    }),
  );

/**
 * Tells the other computers again what a command has taken out of the vault for good, as `git clean` does. A file that lies
 * in a commit or a stash has to stay away, or git could not bring it back.
 */
export function passOnLostDeletions(vaultPath: string, deletions: Deletions): void {
  const present = readDeletionFiles();
  const missing = [...deletions].filter(([id]) => !present.has(id));
  if (missing.length === 0 || isUndecided(vaultPath)) return;
  const inGit = tryTo(() => {
    const stashes = askGit(vaultPath, ['stash', 'list', '--format=%H']).match(/\S+/g) ?? [];
    const commits = ['--all', '--full-history', '-m', ...stashes];
    const folder = relative(vaultPath, deletionsFolder());
    return askGit(vaultPath, ['log', ...commits, '--format=', '--name-only', '-z', '--', folder]);
  });
  if (inGit === undefined) return; // no git, so the list itself reaches the other computers
  const kept = readDeletionFiles(inGit.split('\0').map((path) => basename(path)));
  for (const [id, deletedAt] of missing) if (!kept.has(id)) passOnDeletion(id, deletedAt);
}

/** Tells other computers of a deletion that was made here. */
export function passOnDeletion(id: string, deletedAt: number): void {
  const path = join(deletionsFolder(), `${encodeURIComponent(id)} ${deletedAt}`);
  tryTo(() => {
    mkdirSync(deletionsFolder(), { recursive: true });
    writeFileSync(path, ''); // another program's id may be too long for a name
    rememberOwnChange(path, { text: '' });
  });
}

const listFile = (): SharedJson<MemoryStore> => ({ path: getStorePath(), parse, merge });

function parse(text: string): MemoryStore | undefined {
  const stored = parseRecord(text);
  return Array.isArray(stored?.memories)
    ? { ...(stored as unknown as MemoryStore), memories: stored.memories.filter(isRecord) as never }
    : undefined;
}

/** Joins the lists of several computers. */
function merge(versions: MemoryStore[]): MemoryStore {
  const items = new Map<string, MemoryItem>();
  for (const item of versions.flatMap(({ memories }) => memories)) {
    const known = items.get(item.id);
    items.set(item.id, known ? withChanges(known, withItem(memoryItemToEntry(known), item)) : item);
  }
  const {
    deletedIds: _ids,
    deletedAt: _times,
    ...first
  } = versions[0] ?? { version: 1, lastUpdated: Date.now() };
  const deletions = deletionsOf({
    deletedIds: versions.flatMap(({ deletedIds }) => textList(deletedIds)),
    deletedAt: Object.assign({}, ...versions.map(({ deletedAt }) => deletedAt)) as Record<string, unknown>,
  });
  return withDeleted({ ...first, memories: [...items.values()] }, deletions);
}

export function deletionsOf({
  deletedIds,
  deletedAt,
}: Pick<MemoryStore, 'deletedIds' | 'deletedAt'>): Deletions {
  const times = Object.entries(isRecord(deletedAt) ? deletedAt : {});
  return new Map([
    ...textList(deletedIds).map((id) => [id, Infinity] as const),
    ...times.filter((entry): entry is [string, number] => typeof entry[1] === 'number'),
  ]);
}

/** The list without deleted memories. The same object when it knows these deletions. */
export function withDeleted(store: MemoryStore, deleted: Deletions): MemoryStore {
  if (deleted.size === 0) return store;
  const known = deletionsOf(store);
  const memories = store.memories.filter(({ id }) => !deleted.has(id));
  const isKnown = [...deleted.keys()].every((id) => known.has(id));
  if (isKnown && memories.length === store.memories.length) return store;
  const deletions = [...new Map([...deleted, ...known])];
  return {
    ...store,
    memories,
    deletedIds: deletions.map(([id]) => id),
    deletedAt: Object.fromEntries(deletions.filter(([, time]) => Number.isFinite(time))),
  };
}

/** A missing or damaged file reads as an empty store. */
export function loadStore(): MemoryStore {
  const version = listVersion();
  if (cached?.version !== version) {
    const file = listFile();
    const own = parse(tryTo(() => readPlainFileSync(file.path).toString('utf8')) ?? '');
    const isSingle = (own !== undefined || !existsSync(file.path)) && copiesOf(file.path).length === 0;
    const store = (isSingle && own) || (tryTo(() => readSharedJson(file)) ?? merge([]));
    cached = { version, store: withDeleted(store, readDeletionFiles()), isSingle };
  }
  return cached.store;
}

export function saveStore(store: MemoryStore): void {
  getMemoriesDir();
  const file = listFile();
  const saved = { ...store, lastUpdated: Date.now() };
  loadStore();
  if (cached?.isSingle) writeFileAtomicSync(file.path, JSON.stringify(saved, null, 2));
  else {
    const older = mergedCopies();
    const kept = changeSharedJson(file, (found) => merge([saved, found])); // a command may have just damaged it
    logger.warn('Other or damaged versions of the list of memories are kept as', kept);
    for (const path of older) {
      tryTo(() => rmSync(path));
      rememberOwnChange(path);
    }
  }
  cached = { version: listVersion(), store: saved, isSingle: true };
}

/** What was merged into the list before. Two computers may leave one a day, and the rows and notes hold all of it. */
function mergedCopies(): string[] {
  const folder = getMemoriesDir();
  return readdirSync(folder)
    .filter((name) => name.includes('.json.merged-'))
    .map((name) => join(folder, name));
}

/** Changes whenever another program writes the file, a sync service puts a copy of it beside it, or git brings a deletion. */
export function listVersion(): string {
  const path = getStorePath();
  return [path, deletionsFolder(), ...copiesOf(path)].map((file) => `${file} ${fileState(file)}`).join('\n');
}

/**
 * Writes the items of changed memories, and removes those of deleted ones. A failure is only logged, because the rows are
 * the record.
 */
export function updateItems(
  changed: readonly MemoryEntry[],
  { added = [], deleted = new Map() }: { added?: readonly MemoryItem[]; deleted?: Deletions } = {},
): void {
  const entries = new Map(changed.map((entry) => [entry.id, entry]));
  const before = loadStore();
  const store = withDeleted(before, deleted);
  const replaced = new Set(added.map(({ id }) => id));
  const memories = [...store.memories.filter(({ id }) => !replaced.has(id)), ...added].map((item) => {
    const entry = entries.get(item.id);
    if (!entry) return item;
    const changedItem = withChanges(item, entry);
    return isDeepStrictEqual(changedItem, item) ? item : changedItem;
  });
  const isSame = store === before && memories.every((item, index) => item === store.memories[index]);
  if (isSame && added.length === 0) return; // writing thousands of memories takes a while
  try {
    saveStore({ ...store, memories });
  } catch (error) {
    logger.warn(`The list of memories could not be written: ${messageOf(error)}`);
  }
}
