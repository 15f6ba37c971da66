import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { createPacer, isDatabaseDamage } from '../../platform/threads';
import { MEMORIES_CHANGED } from '../../shared/internal-channels';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { tryTo } from '../../shared/values';
import { waitAtMost } from '../../shared/wait-at-most';
import { sendToMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { isVaultMissing } from '../vault/files/vault-folder';
import { withdrawText } from './consolidation/extract-buffer';
import { listVersion, loadStore, saveStore, updateItems } from './memory-list';
import { refreshAggregatesSoon } from './notes/aggregate-notes';
import { isNoteNewer, isRewritten, withNote } from './notes/compare-notes';
import { asInNote } from './notes/memory-files';
import {
  changeNoteId,
  deleteEntryFile,
  forgetNote,
  getMemoryDir,
  getMemoryFsContext,
  isOwnNote,
  keepNote,
  knownPaths,
  makeOwnNote,
  notesOf,
  readEntryFile,
  rememberNotes,
  writeEntryFile,
} from './notes/memory-notes';
import { isWatchingNotes, startMemoryFileWatcher } from './notes/watch-notes';
import { indexEntry, updateIndex } from './search/memory-index';
import {
  deleteMemoryEntryRow,
  findEntryByContentHash,
  getMemoryEntriesByIds,
  getMemoryEntry,
  hasOtherEntries,
  insertMemoryEntry,
  NOTES,
  wasMemoryDeleted,
  withoutFlush,
  writeMark,
  type MemoryDb,
} from './store/memory-db';
import { computeContentHash, estimateTokenCount, normalizeMemoryState } from './store/memory-entry-utils';
import { compareItem, memoryItemToEntry } from './store/memory-item';
import { memoryThread } from './store/memory-thread';
import { isLocked, whenUnlocked } from './store/when-unlocked';

/**
 * Every change of a memory passes through here. The row in the database is the memory. Its note, and its item in the list
 * of the memory screen, are written from the row, and read in when a person or another program has changed them.
 */

export interface SavedMemory {
  /** The stored memory; after a "skip" the existing one. */
  entry: MemoryEntry;
  embedded: boolean;
  dedup: 'insert' | 'skip';
}

/** A chat in which a memory is saved waits no longer for its embedding, which then goes on in the background. */
const EMBED_WAIT_MS = 3000;
/** Length of a transaction that reads in notes. Each waits for the disk, so a short one reads several notes. */
const BATCH_MS = 8;

const logger = log.scope('memory');

/** The list as it was when its changes were last read in, and the database that has them. */
let knownList: { db: MemoryDb; version: string } | undefined;

/** What is needed to take a deletion back. */
interface DeletedMemory {
  entry: MemoryEntry;
  items: MemoryItem[];
  writeNote: () => void;
}
const deletedMemories = new WeakMap<MemoryDb, Map<string, DeletedMemory>>();

/** Writes the row of a memory, then its note and its item. Fails only when the row cannot be written. */
function storeMemory(db: MemoryDb, given: MemoryEntry): MemoryEntry {
  const entry = writeRow(db, given);
  writeNote(db, entry);
  keepList(db, () => updateItems([entry]));
  return entry;
}

function writeRow(db: MemoryDb, given: MemoryEntry): MemoryEntry {
  const entry = {
    ...given,
    content_hash: computeContentHash(given.content),
    token_count: estimateTokenCount(given.content),
    state: normalizeMemoryState(given.state),
  };
  const before = getMemoryEntry(db, entry.id);
  insertMemoryEntry(db, entry);
  if (before && before.content !== entry.content) withdrawText(before.content);
  refreshAggregatesSoon(db);
  return entry;
}

/** Memories whose notes could not be written, because the vault's disk was away. */
const unwrittenNotes = new Set<string>();

/** Writes the notes that could not be written, once the memory folder can be reached again. */
export async function writeMissedNotes(db: MemoryDb): Promise<void> {
  const place = getMemoryFsContext();
  if (unwrittenNotes.size === 0 || !place || isVaultMissing(place.vaultPath)) return;
  const ids = [...unwrittenNotes];
  unwrittenNotes.clear();
  await refreshNotes(db, ids);
}

/** A failed note is only logged, because the row is the record. */
function writeNote(db: MemoryDb, entry: MemoryEntry): void {
  const place = getMemoryFsContext();
  try {
    if (place) {
      const { vaultPath, memoryDirName } = place;
      const isFolderLost =
        !existsSync(getMemoryDir(vaultPath, memoryDirName)) && hasOtherEntries(db, entry.id);
      writeEntryFile(vaultPath, memoryDirName, entry);
      if (isFolderLost) writeMark(db, NOTES, 'unwritten'); // the next start writes the other notes, too
    }
  } catch (error) {
    logger.warn(`记忆 .md 写入失败（DB 已写）: ${entry.id}`, error);
    if (place && isVaultMissing(place.vaultPath)) {
      unwrittenNotes.add(entry.id);
      tryTo(() => writeMark(db, NOTES, 'unwritten')); // for the next start, should the program end before
    }
  }
  followNotes(db);
}

const isListKnown = (db: MemoryDb): boolean => knownList?.db === db && knownList.version === listVersion();

/** What is written here need not be read in. */
function keepList(db: MemoryDb, write: () => void): void {
  const isKnown = isListKnown(db);
  write();
  if (isKnown) knownList = { db, version: listVersion() };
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
    const known = findEntryByContentHash(db, computeContentHash(given.content));
    return { known, entry: known ?? storeMemory(db, { ...given, id: findFreeId(db, given.id) }) };
  });
  if (known) return { entry, embedded: true, dedup: 'skip' };
  sendToMainWindow(MEMORIES_CHANGED);
  return { entry, embedded: await embedEntry(db, entry, embeddingModelId), dedup: 'insert' };
}

/** The id is derived from the text, but may belong to a memory that was edited since. */
function findFreeId(db: MemoryDb, wanted: string): string {
  let id = wanted;
  for (let number = 2; getMemoryEntry(db, id); number++) id = `${wanted}-${number}`;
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

/** Adds memories of the memory screen. They are listed in the order in which they were added. */
export async function addItems(db: MemoryDb, items: readonly MemoryItem[]): Promise<void> {
  const giveWay = createPacer();
  const added: MemoryItem[] = [];
  try {
    for (const item of items) {
      await whenUnlocked(() => storeMemory(db, memoryItemToEntry(item)));
      added.push(item);
      await giveWay();
    }
  } finally {
    keepList(db, () => updateItems([], { added }));
  }
}

/** Changes a stored memory. Null when there is none. */
export const changeMemory = (
  db: MemoryDb,
  id: string,
  change: (entry: MemoryEntry) => MemoryEntry,
): Promise<MemoryEntry | null> =>
  whenUnlocked(() => {
    takeInNotesOf(db, id);
    const entry = getMemoryEntry(db, id);
    return entry && storeMemory(db, change(entry));
  });

export const deleteMemoryEntryFully = (db: MemoryDb, id: string): Promise<void> =>
  whenUnlocked(() => deleteNow(db, id));

function deleteNow(db: MemoryDb, id: string): void {
  takeInNotesOf(db, id); // a copy that a person has rewritten becomes a memory of its own
  const entry = getMemoryEntry(db, id);
  const items = loadStore().memories.filter((item) => item.id === id);
  const writeNote = keepNote(id);
  deleteMemoryEntryRow(db, id);
  keepList(db, () => updateItems([], { deleted: [id] }));
  if (!entry) return;
  const deleted = deletedMemories.get(db) ?? new Map<string, DeletedMemory>();
  deletedMemories.set(db, deleted.set(id, { entry, items, writeNote }));
  withdrawText(entry.content);
  const place = getMemoryFsContext();
  if (!place) return;
  if (!deleteEntryFile(place.vaultPath, place.memoryDirName, entry)) {
    logger.warn(`记忆 .md 删除失败: ${id}`);
  }
  refreshAggregatesSoon(db);
}

/** Writes the notes of memories whose rows the consolidation has changed. */
export async function refreshNotes(db: MemoryDb, ids: readonly string[]): Promise<void> {
  const giveWay = createPacer();
  for (const id of ids) {
    await changeMemory(db, id, (entry) => entry);
    await giveWay();
  }
}

/** Undo of a deletion: the memory comes back whole, with its state, its counters and its note. Null for any other id. */
export const restoreMemory = (db: MemoryDb, id: string): Promise<MemoryEntry | null> =>
  whenUnlocked(() => {
    const deleted = deletedMemories.get(db)?.get(id);
    if (!deleted || getMemoryEntry(db, id)) return null;
    tryTo(deleted.writeNote); // before the row, so that the properties which a person has added stay in it
    const entry = storeMemory(db, deleted.entry);
    keepList(db, () => updateItems([], { added: deleted.items }));
    deletedMemories.get(db)?.delete(id);
    return entry;
  });

/**
 * Reads in what a person has written into the notes of a memory a moment ago. Has to run before the memory is changed or
 * deleted, which replaces or deletes the note.
 */
function takeInNotesOf(db: MemoryDb, id: string): void {
  const changed = notesOf(id).flatMap((path) => takeInOrWarn(db, path, false) ?? []);
  keepList(db, () => updateItems(changed));
}

/** Reads in changed notes without blocking the windows. With `isLive`, each difference is a change by somebody else. */
export async function takeInNotes(
  db: MemoryDb,
  paths: readonly string[],
  { isLive = false, signal }: { isLive?: boolean; signal?: AbortSignal } = {},
): Promise<void> {
  const changed: string[] = [];
  const moved = await findMovedNotes(db, isLive ? paths : []);
  // The last is taken first. A moved note comes before its rewritten copies, which would otherwise pass for it.
  const waiting = [...paths].reverse().toSorted((a, b) => Number(moved.has(a)) - Number(moved.has(b)));
  const takeInSome = db.transaction(() => {
    const end = performance.now() + BATCH_MS;
    for (let path = waiting.pop(); path !== undefined; path = waiting.pop()) {
      const entry = takeInOrWarn(db, path, isLive);
      if (entry) changed.push(entry.id);
      if (performance.now() > end) return;
    }
  });
  while (waiting.length > 0) {
    signal?.throwIfAborted();
    await whenUnlocked(() => withoutFlush(db, () => takeInSome.immediate()));
    await nextTurn();
  }
  if (changed.length === 0) return;
  refreshItems(db, changed); // once, because each time the whole list is written
  logger.info(`took in ${changed.length} memory notes`);
  void updateIndex();
}

/** The notes among these that have a new path and still the text of their memory. */
async function findMovedNotes(db: MemoryDb, paths: readonly string[]): Promise<Set<string>> {
  const giveWay = createPacer();
  const known = knownPaths();
  const moved = new Set<string>();
  for (const path of paths) {
    if (known.has(path)) continue;
    const note = readEntryFile(path);
    const row = note?.id ? await whenUnlocked(() => getMemoryEntry(db, note.id)) : null;
    if (row && asInNote(row.content) === note?.content) moved.add(path);
    await giveWay();
  }
  return moved;
}

function takeInOrWarn(db: MemoryDb, path: string, isLive: boolean): MemoryEntry | undefined {
  try {
    return takeInNote(db, path, isLive);
  } catch (error) {
    if (isLocked(error) || isDatabaseDamage(error)) throw error;
    logger.warn('A memory note could not be read in:', path, error);
    return undefined;
  }
}

/** Writes the row from the note when the note is newer, and returns the changed memory. */
function takeInNote(db: MemoryDb, path: string, isLive: boolean): MemoryEntry | undefined {
  const note = readEntryFile(path);
  if (!note?.id) {
    forgetNote(path); // without its properties it belongs to the person, and the memory gets a note of its own
    return undefined;
  }
  const row = getMemoryEntry(db, note.id);
  const isDeleted = !row && wasMemoryDeleted(db, note.id);
  if (isDeleted && !isRewritten(note)) return undefined;
  if (!isDeleted && isOwnNote(note.id, path)) {
    if (!row) return writeRow(db, note);
    const hasOtherText = asInNote(row.content) !== note.content;
    return (isLive && hasOtherText) || isNoteNewer(note, row) ? writeRow(db, withNote(row, note)) : undefined;
  }
  if (!isRewritten(note, row)) {
    if (!row || !isNoteNewer(note, row)) return undefined;
    makeOwnNote(note.id, path); // a sync service may bring the new note of a memory before it removes the old one
    return writeRow(db, withNote(row, note));
  }
  const id = randomUUID();
  changeNoteId(path, id);
  return writeRow(db, { ...note, id });
}

/** Reads in the notes that were changed while no watcher was running. A new store reads every note. */
export async function takeInEditedNotes(
  db: MemoryDb,
  folder: string,
  { isNewStore = false, signal }: { isNewStore?: boolean; signal?: AbortSignal } = {},
): Promise<void> {
  if (!existsSync(folder)) return;
  const { paths, edited } = await memoryThread(db)('findNotes', folder, isNewStore);
  for (const [id, ofMemory] of paths) {
    // A note written in the meantime may have another path, and one that was renamed is no longer where it was.
    if (!notesOf(id).some((path) => existsSync(path))) rememberNotes(id, ofMemory);
  }
  await takeInNotes(db, edited, { signal });
}

/**
 * Starts the file watcher, unless it is already running. A vault without a memory folder needs no watcher thread; the
 * first note starts it.
 */
export function followNotes(db: MemoryDb): void {
  const place = getMemoryFsContext();
  const folder = place && getMemoryDir(place.vaultPath, place.memoryDirName);
  if (!folder || isWatchingNotes() || !existsSync(folder)) return;
  const logFailure = (error: unknown) => logger.warn('The changed notes could not be read in:', error);
  startMemoryFileWatcher(folder, {
    onChanges: (paths) => void takeInNotes(db, paths, { isLive: true }).catch(logFailure),
    onReady: () => void takeInEditedNotes(db, folder).catch(logFailure), // edits during its first scan are not reported
  });
  refreshAggregatesSoon(db); // the program may have been closed right after a deletion
}

/** Reads in what another program has changed in the list, or the screen while the database could not be opened. */
export async function takeInList(db: MemoryDb): Promise<void> {
  if (isListKnown(db)) return;
  const version = listVersion();
  const { memories } = loadStore();
  const giveWay = createPacer();
  const deleted: string[] = [];
  const { newer, outdated } = await memoryThread(db)('compareList', memories);
  for (const item of newer) {
    try {
      await whenUnlocked(() => {
        const row = getMemoryEntry(db, item.id);
        if (!row && wasMemoryDeleted(db, item.id)) deleted.push(item.id);
        else if (compareItem(item, row) === 'newer') writeNote(db, writeRow(db, withItem(row, item)));
      });
    } catch (error) {
      logger.warn(`A memory of the list could not be stored: ${item.id}`, error);
    }
    await giveWay();
  }
  knownList = { db, version };
  refreshItems(db, outdated);
  if (deleted.length > 0) keepList(db, () => updateItems([], { deleted }));
}

/** Writes the items of changed memories, as far as they are in the list. */
function refreshItems(db: MemoryDb, changed: readonly string[]): void {
  const ids = new Set(changed);
  const listed = loadStore().memories.filter(({ id }) => ids.has(id));
  const rows = getMemoryEntriesByIds(
    db,
    listed.map(({ id }) => id),
  );
  keepList(db, () => updateItems([...rows.values()]));
}

function withItem(row: MemoryEntry | null, item: MemoryItem): MemoryEntry {
  const entry = memoryItemToEntry(item);
  if (!row) return entry;
  const { content, category, enabled, updated_at } = entry;
  return { ...withText(row, content), category, enabled, updated_at };
}

/** The summary and the conflicts belong to the old text. */
export const withText = (entry: MemoryEntry, content: string): MemoryEntry =>
  content === entry.content
    ? entry
    : { ...entry, content, summary: null, conflict_with: null, file_path: null };

/** Deletes what a person has deleted while the database could not be opened. */
export async function deleteMissedItems(db: MemoryDb): Promise<void> {
  const { deletedIds = [], ...store } = loadStore();
  if (deletedIds.length === 0) return;
  for (const id of deletedIds) await deleteMemoryEntryFully(db, id);
  saveStore({ ...store, memories: loadStore().memories });
}
