import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { createPacer, isDatabaseDamage } from '../../platform/threads';
import { FAILURES, isFailure } from '../../shared/failures';
import { MEMORIES_CHANGED } from '../../shared/internal-channels';
import { NEVER, startStopwatch, type Stopwatch } from '../../shared/stopwatch';
import { timeAfter } from '../../shared/time-after';
import type { MemoryEntry, MemoryItem } from '../../shared/types/memory';
import { tryTo } from '../../shared/values';
import { waitAtMost } from '../../shared/wait-at-most';
import { sendToMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { isVaultMissing } from '../vault/files/vault-folder';
import { bringTextBack, withdrawText } from './consolidation/extract-buffer';
import { deletionsOf, listVersion, loadStore, passOnDeletion, updateItems } from './memory-list';
import { refreshAggregatesSoon } from './notes/aggregate-notes';
import {
  differs,
  hasNewerText,
  hasOtherText,
  isNoteNewer,
  isRewritten,
  sayingOf,
  withConflictCopy,
  withNote,
  withOwnNote,
} from './notes/compare-notes';
import { askAboutAll, committedAt, isAskedAbout, isFromGit, isGitBusy, isRebasing } from './notes/git-busy';
import { asInNote, entryToRelPath } from './notes/memory-files';
import {
  backUpMemory,
  changeNoteId,
  deleteEntryFile,
  deleteNote,
  findUndecided,
  forgetNote,
  getMemoryDir,
  getMemoryFsContext,
  isConflictCopy,
  isCopy,
  isEarlierNote,
  isInNote,
  isOwnNote,
  isRenamedTwice,
  isWithoutProperties,
  keepNote,
  knownPaths,
  makeOwnNote,
  notesOf,
  readEntryFile,
  rememberNotes,
  removeConflictCopy,
  writeEntryFile,
} from './notes/memory-notes';
import { readOrRefill } from './notes/read-emptied';
import { isWatchingNotes, startMemoryFileWatcher } from './notes/watch-notes';
import { indexEntry, updateIndex } from './search/memory-index';
import {
  deleteMemoryEntryRow,
  findEntryByContentHash,
  getMemoryDb,
  getMemoryEntriesByIds,
  getMemoryEntry,
  hasOtherEntries,
  insertMemoryEntry,
  listDeletions,
  markDeleted,
  NOTES,
  readLastSaid,
  readMark,
  removeMark,
  wasMemoryDeleted,
  withoutFlush,
  writeLastSaid,
  writeMark,
  type MemoryDb,
} from './store/memory-db';
import {
  computeContentHash,
  estimateTokenCount,
  idForText,
  normalizeMemoryState,
} from './store/memory-entry-utils';
import { compareItem, isEmptied, memoryItemToEntry, withItem } from './store/memory-item';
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
  bringNoteBack: (newId: string) => void;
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
  if (before && isEmptied(entry)) backUpMemory(before);
  insertMemoryEntry(db, entry);
  const isSwitchedOff = before?.enabled && !entry.enabled;
  if (before && (isSwitchedOff || before.content !== entry.content)) withdrawText(before.content);
  if (entry.enabled) bringTextBack(entry.content);
  refreshAggregatesSoon(db);
  return entry;
}

/**
 * Memories whose notes could not be written: git was in the middle of something, the disk was away or full, or another
 * program had locked a file.
 */
const unwrittenNotes = new WeakMap<MemoryDb, Set<string>>();
/** Notes that git has changed in the middle of something. */
const unreadNotes = new WeakMap<MemoryDb, Set<string>>();
/** After one more failure; before, the next use of the memory tries it again. */
const RETRY_NOTES_MS = 60_000;
const sinceRetry = new WeakMap<MemoryDb, Stopwatch>();

/** Reads and writes the notes that had to wait, once git has ended and the memory folder can be reached again. */
export async function catchUpOnNotes(db: MemoryDb): Promise<void> {
  const place = getMemoryFsContext();
  const isWaiting = unreadNotes.has(db) || !areNotesWritten(db);
  if (!isWaiting || (sinceRetry.get(db) ?? NEVER)() < RETRY_NOTES_MS) return;
  if (!place || isVaultMissing(place.vaultPath) || isGitBusy(place.vaultPath)) return;
  unreadNotes.delete(db);
  await takeInEditedNotes(db, getMemoryDir(place.vaultPath, place.memoryDirName)); // the watcher reports them later
  const ids = [...(unwrittenNotes.get(db) ?? [])];
  unwrittenNotes.delete(db);
  await refreshNotes(db, ids);
  refreshAggregatesSoon(db);
  if (!areNotesWritten(db)) sinceRetry.set(db, startStopwatch());
  else if (readMark(db, NOTES) === 'waiting') await whenUnlocked(() => removeMark(db, NOTES));
}

export const areNotesWritten = (db: MemoryDb): boolean => !unwrittenNotes.has(db);

function writeNote(db: MemoryDb, entry: MemoryEntry): void {
  writeNoteOrLater(db, entry);
  followNotes(db);
}

/** A failed note is only logged and written later, because the row is the record. */
export function writeNoteOrLater(db: MemoryDb, entry: MemoryEntry, place = getMemoryFsContext()): void {
  try {
    const paths = notesOf(entry.id);
    const [own = ''] = paths;
    // Git may have brought a newer text, or still ask which one shall stay.
    const isUnread =
      paths.some((path) => unreadNotes.get(db)?.has(path)) ||
      (findUndecided(own) !== undefined &&
        !(isRenamedTwice(own) && !isAskedAbout(place?.vaultPath ?? '', own)));
    if (place && (isUnread || isGitBusy(place.vaultPath))) writeLater(db, entry);
    else if (place) {
      const { vaultPath, memoryDirName } = place;
      const isFolderLost =
        !existsSync(getMemoryDir(vaultPath, memoryDirName)) && hasOtherEntries(db, entry.id);
      writeEntryFile(vaultPath, memoryDirName, entry);
      tryTo(() => writeLastSaid(db, entry.id, sayingOf(entry)));
      if (isFolderLost) writeMark(db, NOTES, 'unwritten'); // the next start writes the other notes, too
    }
  } catch (error) {
    logger.warn(`记忆 .md 写入失败（DB 已写）: ${entry.id}`, error);
    // Of a category whose folder would lie outside the vault, no note can ever be written.
    if (!isFailure(error, FAILURES.outsideVault)) writeLater(db, entry);
  }
}

function writeLater(db: MemoryDb, { id }: MemoryEntry): void {
  unwrittenNotes.set(db, (unwrittenNotes.get(db) ?? new Set()).add(id));
  // For the next start, should the program end before.
  tryTo(() => readMark(db, NOTES) !== 'unwritten' && writeMark(db, NOTES, 'waiting'));
}

function readLater(db: MemoryDb, path: string): void {
  unreadNotes.set(db, (unreadNotes.get(db) ?? new Set()).add(path));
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
    const known = findSame(db, given.content);
    if (!known) return { known, entry: storeMemory(db, { ...given, id: findFreeId(db, given.id) }) };
    return { known, entry: sayAgain(db, known, given) };
  });
  if (entry !== known) sendToMainWindow(MEMORIES_CHANGED);
  if (known) return { entry, embedded: true, dedup: 'skip' };
  return { entry, embedded: await embedEntry(db, entry, embeddingModelId), dedup: 'insert' };
}

/** The newest text counts, and this one may have been untrue in between. */
const sayAgain = (db: MemoryDb, known: MemoryEntry, { source }: MemoryEntry): MemoryEntry =>
  known.enabled && source === 'agent' // an extraction may repeat all that it was told
    ? storeMemory(db, { ...known, content_updated_at: timeAfter(known.content_updated_at) })
    : known;

/** The memory with this text, unless a person has just written another one into its note. */
function findSame(db: MemoryDb, content: string): MemoryEntry | null {
  const known = findEntryByContentHash(db, computeContentHash(content));
  if (!known) return null;
  takeInNotesOf(db, known.id);
  const entry = getMemoryEntry(db, known.id);
  return entry?.content === known.content ? entry : null;
}

/** The id is derived from the text, but may belong to a memory that was edited or deleted since. */
function findFreeId(db: MemoryDb, wanted: string): string {
  let id = wanted;
  const isTaken = () => getMemoryEntry(db, id) !== null || wasMemoryDeleted(db, id);
  for (let number = 2; isTaken(); number++) id = `${wanted}-${number}`;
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
    if (!entry) return null;
    const changed = change(entry);
    if (changed.content !== entry.content && !isInNote(entry)) backUpMemory(entry); // or its note goes there
    return storeMemory(db, changed);
  });

export async function deleteMemoryEntryFully(db: MemoryDb, id: string): Promise<void> {
  await whenUnlocked(() => deleteNow(db, id));
}

function deleteNow(db: MemoryDb, id: string, givenTime?: number): MemoryEntry | null {
  takeInNotesOf(db, id); // a copy that a person has rewritten becomes a memory of its own
  const entry = getMemoryEntry(db, id);
  // After its text, whose computer may have a clock that is ahead: it would bring the memory back.
  const deletedAt = givenTime ?? timeAfter(entry?.content_updated_at ?? 0);
  const items = loadStore().memories.filter((item) => item.id === id);
  const bringNoteBack = keepNote(id);
  if (entry && !isInNote(entry)) backUpMemory(entry); // or its note goes there
  deleteMemoryEntryRow(db, id, deletedAt);
  keepList(db, () => {
    updateItems([], { deleted: new Map([[id, deletedAt]]) });
    if (givenTime === undefined) passOnDeletion(id, deletedAt);
  });
  if (!entry) return null;
  const deleted = deletedMemories.get(db) ?? new Map<string, DeletedMemory>();
  deletedMemories.set(db, deleted.set(id, { entry, items, bringNoteBack }));
  withdrawText(entry.content);
  const place = getMemoryFsContext();
  if (place && isRebasing(place.vaultPath)) notesOf(id).forEach((path) => readLater(db, path));
  else if (place && !deleteEntryFile(place.vaultPath, place.memoryDirName, entry)) {
    logger.warn(`记忆 .md 删除失败: ${id}`);
  }
  refreshAggregatesSoon(db);
  return entry;
}

/**
 * Deletes the memories that a person had emptied before this start. One whose note has a text again, by the "Undo" of an
 * editor, stays.
 */
export async function deleteEmptied(db: MemoryDb, ids: readonly string[]): Promise<void> {
  await takeInNotes(db, ids.flatMap(notesOf), { isLive: true });
  for (const [id, entry] of getMemoryEntriesByIds(db, ids)) {
    if (isEmptied(entry)) await deleteMemoryEntryFully(db, id);
  }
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
  whenUnlocked(() => restoreNow(db, id));

/**
 * The same id for the same text on every computer, and when a locked database lets this be tried again. Those that were
 * deleted once, or say something else by now, are not used.
 */
function findIdForText(db: MemoryDb, memoryId: string, content: string): string {
  const id = idForText(memoryId, asInNote(content));
  const row = getMemoryEntry(db, id);
  const isFree = row ? asInNote(row.content) === asInNote(content) : !wasMemoryDeleted(db, id);
  return isFree ? id : findIdForText(db, id, content);
}

/** With another id, because every computer deletes those that were deleted once. */
function restoreNow(db: MemoryDb, deletedId: string): MemoryEntry | null {
  const deleted = deletedMemories.get(db)?.get(deletedId);
  if (!deleted) return null;
  const id = findIdForText(db, deletedId, deleted.entry.content);
  tryTo(() => deleted.bringNoteBack(id)); // before the row, so that the properties which a person has added stay in it
  const entry = storeMemory(db, { ...deleted.entry, id });
  keepList(db, () => updateItems([], { added: deleted.items.map((item) => ({ ...item, id })) }));
  deletedMemories.get(db)?.delete(deletedId);
  return entry;
}

/** The deletions in the list that were last read in. */
const knownDeletions = new WeakMap<MemoryDb, string[]>();
const NONE: string[] = [];

/**
 * Deletes what was deleted on another computer, or while the database could not be opened. A text that somebody has written
 * after the deletion, on a computer that did not know of it, stays as a new memory.
 */
export async function takeInDeletions(db: MemoryDb): Promise<void> {
  const { deletedIds = NONE } = loadStore();
  if (knownDeletions.get(db) === deletedIds) return;
  const deletions = deletionsOf(loadStore());
  const present = getMemoryEntriesByIds(db, [...deletions.keys()]);
  for (const [id, deletedAt] of deletions) {
    if (!present.has(id)) continue;
    await nextTurn();
    const takeIn = () => {
      if (!getMemoryEntry(db, id)) return; // somebody else has waited for the same
      const entry = deleteNow(db, id, Number.isFinite(deletedAt) ? deletedAt : undefined);
      if (entry && !isEmptied(entry) && entry.content_updated_at > deletedAt) restoreNow(db, id);
    };
    await whenUnlocked(() => withoutFlush(db, takeIn));
  }
  await whenUnlocked(() => markDeleted(db, deletions));
  keepList(db, () => updateItems([], { deleted: listDeletions(db) })); // an older program has written them there alone
  knownDeletions.set(db, loadStore().deletedIds ?? NONE);
  if (present.size > 0) sendToMainWindow(MEMORIES_CHANGED);
}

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
  const place = getMemoryFsContext();
  const isOfGit = place ? askAboutAll(getMemoryDir(place.vaultPath, place.memoryDirName)) : undefined;
  const takeInSome = db.transaction(() => {
    const end = performance.now() + BATCH_MS;
    for (let path = waiting.pop(); path !== undefined; path = waiting.pop()) {
      const entry = takeInOrWarn(db, path, isLive, isOfGit);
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
  await refreshNotes(
    db,
    changed.filter((id) => isNoteOutOfDate(db, id)),
  );
  logger.info(`took in ${changed.length} memory notes`);
  void updateIndex();
}

/** Reads in at once what the agent has written into the note of a memory: the program may end before the watcher reports it. */
export async function takeInWritten(path: string): Promise<void> {
  const db = getMemoryDb();
  if (!db || !knownPaths().has(path)) return;
  await takeInNotes(db, [path], { isLive: true }).catch((error) =>
    logger.warn('A memory note could not be read in:', path, error),
  );
}

/** After two computers have each written a note of the same memory. None that a person is editing is written again. */
function isNoteOutOfDate(db: MemoryDb, id: string): boolean {
  const [own = '', ...others] = notesOf(id);
  const [note, row] = [readEntryFile(own), getMemoryEntry(db, id)];
  return (
    note !== null && row !== null && !isRewritten(note) && (others.length > 0 || hasOtherText(note, row))
  );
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

function takeInOrWarn(
  db: MemoryDb,
  path: string,
  isLive: boolean,
  isOfGit = isPutByGit,
): MemoryEntry | undefined {
  try {
    return takeInNote(db, path, isLive, isOfGit);
  } catch (error) {
    if (isLocked(error) || isDatabaseDamage(error)) throw error;
    logger.warn('A memory note could not be read in:', path, error);
    return undefined;
  }
}

function isPutByGit(path: string): boolean {
  const place = getMemoryFsContext();
  return place !== null && isFromGit(place.vaultPath, path);
}

/** Whether git has put the note of a known memory there for the time being. Its text may have been corrected or forgotten. */
function isHeldByGit(db: MemoryDb, path: string): boolean {
  const place = getMemoryFsContext();
  const note = place && isGitBusy(place.vaultPath) ? readEntryFile(path) : null;
  if (!place || !note || !(getMemoryEntry(db, note.id) ?? wasMemoryDeleted(db, note.id))) return false;
  return !isRewritten(note) || isFromGit(place.vaultPath, path);
}

/** Writes the row from the note when the note is newer, and returns the changed memory. */
function takeInNote(
  db: MemoryDb,
  path: string,
  isLive: boolean,
  isOfGit: typeof isPutByGit,
): MemoryEntry | undefined {
  if (isHeldByGit(db, path)) {
    readLater(db, path);
    return undefined;
  }
  unreadNotes.get(db)?.delete(path);
  const note = readOrRefill(db, path, isLive);
  if (!note?.id) {
    const undecided = findUndecided(path);
    if (undecided)
      rememberNotes(undecided, [...notesOf(undecided).filter((other) => existsSync(other)), path]);
    else forgetNote(path); // it belongs to the person, or is damaged
    return undefined;
  }
  const row = getMemoryEntry(db, note.id);
  const place = getMemoryFsContext();
  const committed = place && isRewritten(note, row) ? committedAt(place.vaultPath, path) : Infinity;
  note.content_updated_at = Math.min(note.content_updated_at, committed);
  const isDeleted = !row && wasMemoryDeleted(db, note.id);
  const isNewText =
    isRewritten(note) &&
    !isEmptied(note) &&
    (isCopy(path, note) || !wasMemoryDeleted(db, note.id, note.content_updated_at));
  if (isDeleted && !isNewText) {
    deleteNote(path); // a sync service or git has brought it back
    return undefined;
  }
  if (!isDeleted && isOwnNote(note.id, path)) {
    const entry = takeInOwnNote(db, path, note, isLive, isOfGit);
    // Afterwards, should the program end in between. What did not count at the start may do so later.
    if (entry || isLive) writeLastSaid(db, note.id, sayingOf(note));
    return entry;
  }
  if (row && isConflictCopy(path, note) && isCorrectionOf(row, note)) {
    const joined = isNoteNewer(note, row) ? writeRow(db, withConflictCopy(row, note)) : undefined;
    removeConflictCopy(row.id, path);
    return joined;
  }
  if (!isRewritten(note, row)) {
    if (!row) return undefined;
    if (!isNoteNewer(note, row)) return isLeftOver(path, note, row) ? row : undefined;
    // A sync service may bring the new note of a memory before it removes the old one.
    if (hasNewerText(note, row) || !hasOtherText(note, row)) {
      makeOwnNote(note.id, path);
      writeLastSaid(db, note.id, sayingOf(note));
    }
    return writeRow(db, withNote(row, note));
  }
  if (isEmptied(note)) return undefined;
  if (row && !isCopy(path, note) && committed <= row.content_updated_at) {
    deleteNote(path, row); // git has brought back what was corrected since
    forgetNote(path);
    return undefined;
  }
  const id = findIdForText(db, note.id, note.content);
  changeNoteId(path, id);
  return getMemoryEntry(db, id) ?? writeRow(db, { ...note, id });
}

/** Writes the row from the memory's own note, which holds as it stands when somebody has changed it. */
function takeInOwnNote(
  db: MemoryDb,
  path: string,
  note: MemoryEntry,
  isLive: boolean,
  isOfGit: typeof isPutByGit,
): MemoryEntry | undefined {
  const row = getMemoryEntry(db, note.id);
  if (!row) {
    dropFormerId(db, note);
    return writeRow(db, note);
  }
  if (sayingOf(row) === sayingOf(note) && !isNoteNewer(note, row)) return undefined;
  const isLater = note.updated_at > row.updated_at && note.content_updated_at >= row.content_updated_at;
  const isPutBack = !isLater && isOfGit(path);
  // At the start, a sync service may have brought the database of another computer before its notes; git brings no database.
  const isDecided = (isLive || isPutBack) && !hasOtherPlace(path, row);
  const own = withOwnNote(row, note, isDecided ? readLastSaid(db, row.id) : undefined, isPutBack);
  if (!differs(own, row)) return undefined;
  const joined = withConflictCopies(own);
  if (joined.content !== row.content && isNowhereElse(db, path, note, row)) backUpMemory(row);
  // With a later date, the text would count for newer than what git brings next, or than its deletion on another computer.
  const { updated_at, content_updated_at } = isPutBack && sayingOf(joined) === sayingOf(note) ? note : joined;
  return writeRow(db, { ...joined, updated_at, content_updated_at });
}

/** Whether a file lies where the memory's own note belongs. Git may have joined that with the note of another memory. */
function hasOtherPlace(path: string, row: MemoryEntry): boolean {
  const place = getMemoryFsContext();
  const own = place && join(getMemoryDir(place.vaultPath, place.memoryDirName), entryToRelPath(row));
  return own !== null && own !== path && existsSync(own);
}

/**
 * Whether a text that a note replaces was written by the program, and not into this note. An editor that saves by itself
 * would leave a backup of each word.
 */
const isNowhereElse = (db: MemoryDb, path: string, note: MemoryEntry, row: MemoryEntry): boolean =>
  isWithoutProperties(note)
    ? basename(path).includes(row.content_hash ?? '') || unwrittenNotes.get(db)?.has(row.id) === true
    : note.updated_at < row.updated_at;

/**
 * Two computers may each have taken the memory's note for a rewritten copy, and given it another id. The memory would stay
 * beside it without a note, out of reach for the person.
 */
function dropFormerId(db: MemoryDb, { id, content }: MemoryEntry): void {
  const former = findEntryByContentHash(db, computeContentHash(content));
  if (!former || idForText(former.id, content) !== id) return;
  const notes = notesOf(former.id);
  if (notes.some((path) => readEntryFile(path)?.id === former.id)) return;
  notes.forEach(forgetNote);
  deleteNow(db, former.id);
}

/** Adds what another computer has changed, such as a pin, when the note here is the version that did not know of it. */
const withConflictCopies = (entry: MemoryEntry): MemoryEntry =>
  notesOf(entry.id).reduce((joined, path) => {
    const note = readEntryFile(path);
    const isOther = note?.id === entry.id && isConflictCopy(path, note) && !isRewritten(note);
    return isOther ? withConflictCopy(joined, note) : joined;
  }, entry);

/** Whether a note is another version of the memory's text, and not one of two corrections, which both stay. */
const isCorrectionOf = (row: MemoryEntry, note: MemoryEntry): boolean =>
  !isRewritten(note, row) || note.content_hash === computeContentHash(row.content);

/** Whether the note can go, once the memory's own one says all that is in the row. */
function isLeftOver(path: string, note: MemoryEntry, row: MemoryEntry): boolean {
  const place = getMemoryFsContext();
  return place !== null && isEarlierNote(getMemoryDir(place.vaultPath, place.memoryDirName), path, note, row);
}

/** Reads in the notes that were changed while no watcher was running. A new store reads every note. */
export async function takeInEditedNotes(
  db: MemoryDb,
  folder: string,
  { isNewStore = false, signal }: { isNewStore?: boolean; signal?: AbortSignal } = {},
): Promise<void> {
  if (!existsSync(folder)) return;
  const { paths, edited, replaced } = await memoryThread(db)('findNotes', folder, isNewStore);
  for (const [id, ofMemory] of paths) {
    // A note written in the meantime may have another path, and one that was renamed is no longer where it was.
    if (!notesOf(id).some((path) => existsSync(path))) rememberNotes(id, ofMemory);
  }
  await takeInNotes(db, edited, { signal });
  await refreshNotes(db, replaced); // they get their properties back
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
  const deleted = new Map<string, number>();
  const { newer, outdated } = await memoryThread(db)('compareList', memories);
  for (const item of newer) {
    try {
      await whenUnlocked(() => {
        const row = getMemoryEntry(db, item.id);
        if (!row && wasMemoryDeleted(db, item.id)) deleted.set(item.id, Date.now());
        else if (compareItem(item, row) === 'newer') writeNote(db, writeRow(db, withItem(row, item)));
      });
    } catch (error) {
      logger.warn(`A memory of the list could not be stored: ${item.id}`, error);
    }
    await giveWay();
  }
  knownList = { db, version };
  // Of some, only the text was newer, or only the rest.
  refreshItems(db, [...outdated, ...newer.filter((item) => isOutdated(db, item)).map(({ id }) => id)]);
  if (deleted.size > 0) keepList(db, () => updateItems([], { deleted }));
}

const isOutdated = (db: MemoryDb, item: MemoryItem): boolean =>
  compareItem(item, getMemoryEntry(db, item.id)) === 'older';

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
