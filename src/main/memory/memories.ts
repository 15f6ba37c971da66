import { join } from 'node:path';

import { createPacer, isDatabaseDamage } from '../../platform/threads';
import { FAILURES, errorOf } from '../../shared/failures';
import { MEMORIES_CHANGED } from '../../shared/internal-channels';
import { timeAfter } from '../../shared/time-after';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { waitAtMost } from '../../shared/wait-at-most';
import { sendToMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { safeJoinVault } from '../vault/files/vault-path';
import { readList } from './memory-list';
import { complete, deleteRow, writeRow } from './memory-rows';
import {
  backUpMemory,
  deleteNote,
  findNotePath,
  getMemoryDir,
  getMemoryFsContext,
  hasNoText,
  markNote,
  readText,
  writeNote,
} from './notes/memory-notes';
import { LIST, refreshOverviewsSoon, writeAggregates } from './notes/overview-files';
import { isFolderLost, readNewest, takeInAllNotes, takeInNotes } from './notes/take-in-notes';
import { indexEntry } from './search/memory-index';
import {
  findEntryByContentHash,
  findEntryByNote,
  getMemoryDb,
  getMemoryEntry,
  insertMemoryEntry,
  listWithoutNote,
  readMark,
  type MemoryDb,
} from './store/memory-db';
import { computeContentHash, withText } from './store/memory-entry-utils';
import { memoryItemToEntry } from './store/memory-item';
import { isLocked, whenUnlocked } from './store/when-unlocked';

/** Every change that the program makes to a memory passes through here. Its row and its note change together, or not at all. */

export interface SavedMemory {
  /** The stored memory; after a "skip" the existing one. */
  entry: MemoryEntry;
  embedded: boolean;
  dedup: 'insert' | 'skip';
}

/** A chat in which a memory is saved waits no longer for its embedding, which then goes on in the background. */
const EMBED_WAIT_MS = 3000;

const logger = log.scope('memory');

/** What is needed to take a deletion back: the memory, and its note with all that a person has added. */
interface DeletedMemory {
  entry: MemoryEntry;
  note: string;
}
const deletedMemories = new WeakMap<MemoryDb, Map<string, DeletedMemory>>();

/** Only a memory that has no note yet may get it later. `note` is a former one, with what a person has added. */
function storeMemory(db: MemoryDb, given: MemoryEntry, note?: string): MemoryEntry {
  if (hasNoText(given)) throw errorOf(FAILURES.emptyMemory);
  const place = getMemoryFsContext();
  if (!place) return writeRow(db, given);
  isFolderLost(db);
  const formerPath = getMemoryEntry(db, given.id)?.note_path ?? null;
  const storeBoth = db.transaction(() => {
    const entry = { ...complete(given), note_path: formerPath };
    entry.note_path = findNotePath(place, entry, (path) => findEntryByNote(db, path) !== null);
    insertMemoryEntry(db, entry);
    writeNote(place.vaultPath, entry, formerPath, note);
    return entry;
  });
  try {
    const stored = storeBoth.immediate();
    refreshOverviewsSoon(db);
    return stored;
  } catch (error) {
    if (formerPath !== null || isLocked(error) || isDatabaseDamage(error)) throw error;
    logger.warn(`记忆 .md 写入失败（DB 已写）: ${given.id}`, error);
    return writeRow(db, { ...given, note_path: null });
  }
}

/**
 * Writes the notes of memories that have none: they could not be written before, or the whole folder is missing. Only once all
 * notes are read, or a memory could get a second one.
 */
export async function writeMissingNotes(db: MemoryDb, signal?: AbortSignal): Promise<void> {
  const giveWay = createPacer();
  try {
    const place = getMemoryFsContext();
    if (!place || listWithoutNote(db).length === 0) return;
    await takeInAllNotes(db, { signal });
    const ids = listWithoutNote(db);
    for (const id of ids) {
      signal?.throwIfAborted();
      await whenUnlocked(() => {
        const entry = getMemoryEntry(db, id);
        if (entry?.note_path === null) storeMemory(db, entry);
      });
      await giveWay();
    }
    await writeAggregates(db, place);
    logger.info(`exported ${ids.length} memory entries`);
  } catch (error) {
    if (!signal?.aborted) logger.warn('Notes of memories could not be written:', error);
  }
}

/**
 * Saves a statement of the agent or the consolidation. The same text is stored only once, so that nothing is enabled that
 * a person has disabled.
 */
export async function upsertMemoryEntry(
  db: MemoryDb,
  given: MemoryEntry,
  embeddingModelId: string | null,
): Promise<SavedMemory> {
  const { known, entry } = await whenUnlocked(() => {
    const same = findEntryByContentHash(db, computeContentHash(given.content));
    const known = same && readNewest(db, same.id);
    if (known?.content !== given.content) {
      return { known: null, entry: storeMemory(db, { ...given, id: findFreeId(db, given.id) }) };
    }
    return { known, entry: sayAgain(db, known, given) };
  });
  if (known) return { entry, embedded: true, dedup: 'skip' };
  sendToMainWindow(MEMORIES_CHANGED);
  void writeMissingNotes(db);
  return { entry, embedded: await embedEntry(db, entry, embeddingModelId), dedup: 'insert' };
}

/** The newest text counts, and this one may have been untrue in between. Its note stays as it is. */
function sayAgain(db: MemoryDb, known: MemoryEntry, { source }: MemoryEntry): MemoryEntry {
  if (!known.enabled || source !== 'agent') return known; // an extraction may repeat all that it was told
  return writeRow(db, { ...known, content_updated_at: timeAfter(known.content_updated_at) });
}

/** The id is derived from the text, but may belong to a memory that says something else by now. */
function findFreeId(db: MemoryDb, wanted: string): string {
  let id = wanted;
  for (let number = 2; getMemoryEntry(db, id) !== null; number++) id = `${wanted}-${number}`;
  return id;
}

/** Returns whether the memory was embedded. After a failure this is repeated later in the background. */
async function embedEntry(db: MemoryDb, entry: MemoryEntry, modelId: string | null): Promise<boolean> {
  if (!modelId) return false;
  try {
    return await waitAtMost({ limitMs: EMBED_WAIT_MS }, indexEntry(db, entry, modelId), 'The embedding');
  } catch (error) {
    logger.warn(`embed 失败，降级仅写 entries: ${entry.id}`, error);
    return false;
  }
}

/** Adds memories of the memory screen. */
export async function addItems(db: MemoryDb, items: readonly MemoryItem[]): Promise<void> {
  const giveWay = createPacer();
  for (const item of items) {
    await whenUnlocked(() => storeMemory(db, memoryItemToEntry(item)));
    await giveWay();
  }
  void writeMissingNotes(db);
}

/** Changes a stored memory. Null when there is none. */
export const changeMemory = (
  db: MemoryDb,
  id: string,
  change: (entry: MemoryEntry) => MemoryEntry,
): Promise<MemoryEntry | null> =>
  whenUnlocked(() => {
    const entry = readNewest(db, id);
    if (!entry) return null;
    const changed = change(entry);
    if (changed.content !== entry.content) backUpMemory(entry);
    return storeMemory(db, changed);
  });

/** Marks of the consolidation. A note that cannot be read whole is not marked. */
export const markMemory = (
  db: MemoryDb,
  id: string,
  marks: Partial<Pick<MemoryEntry, 'state' | 'layer'>>,
): Promise<void> =>
  whenUnlocked(() => {
    const entry = readNewest(db, id);
    const place = getMemoryFsContext();
    const mark = db.transaction(() => {
      if (!entry) return;
      insertMemoryEntry(db, { ...entry, ...marks });
      if (place && entry.note_path) markNote(join(place.vaultPath, entry.note_path), marks);
    });
    mark.immediate();
  });

export const deleteMemoryEntryFully = (db: MemoryDb, id: string): Promise<void> =>
  whenUnlocked(() => {
    const entry = readNewest(db, id);
    if (!entry) return;
    const path = join(getMemoryFsContext()?.vaultPath ?? '', entry.note_path ?? '');
    const note = (entry.note_path && readText(path)) || '';
    backUpMemory(entry);
    const deleteBoth = db.transaction(() => {
      deleteRow(db, entry);
      if (entry.note_path) deleteNote(path);
    });
    deleteBoth.immediate();
    const deleted = deletedMemories.get(db) ?? new Map<string, DeletedMemory>();
    deletedMemories.set(db, deleted.set(id, { entry, note }));
  });

/** Undo of a deletion: the memory comes back whole, with its state, its counters and its note. Null for any other id. */
export const restoreMemory = (db: MemoryDb, id: string): Promise<MemoryEntry | null> =>
  whenUnlocked(() => {
    const deleted = deletedMemories.get(db)?.get(id);
    if (!deleted) return null;
    const restored = getMemoryEntry(db, id) ?? storeMemory(db, deleted.entry, deleted.note);
    deletedMemories.get(db)?.delete(id);
    return restored;
  });

/** Reads in at once what the agent has written into a note: the program may end before the watcher reports it. */
export async function takeInWritten(path: string): Promise<void> {
  const db = getMemoryDb();
  const place = getMemoryFsContext();
  if (!db || !place || !safeJoinVault(getMemoryDir(place.vaultPath, place.memoryDirName), path)) return;
  await takeInNotes(db, [path]).catch((error) =>
    logger.warn('A memory note could not be read in:', path, error),
  );
}

/**
 * Takes in what another program has written into the list, and returns how many memories are in it. Of a list that this
 * program has never written, only what is new: the notes may be newer.
 */
export async function takeInList(db: MemoryDb, vaultPath: string): Promise<number> {
  const { memories, hash } = readList(vaultPath);
  const written = readMark(db, LIST);
  if (hash === written) return memories.length;
  const giveWay = createPacer();
  for (const item of memories) {
    await whenUnlocked(() => {
      const entry = readNewest(db, item.id);
      const given = memoryItemToEntry(item);
      if (!entry && !findEntryByContentHash(db, computeContentHash(item.content))) storeMemory(db, given);
      else if (entry && written !== undefined) takeInItem(db, entry, given);
    });
    await giveWay();
  }
  return memories.length;
}

function takeInItem(db: MemoryDb, entry: MemoryEntry, { content, category, enabled }: MemoryEntry): void {
  const isSame = entry.content === content && entry.category === category && entry.enabled === enabled;
  if (isSame) return;
  const updated_at = timeAfter(Math.max(entry.updated_at, entry.content_updated_at));
  if (entry.content !== content) backUpMemory(entry);
  storeMemory(db, { ...withText(entry, content, updated_at), category, enabled, updated_at });
}
