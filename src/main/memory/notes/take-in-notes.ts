import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';

import { isDatabaseDamage } from '../../../platform/threads';
import { MEMORIES_CHANGED } from '../../../shared/internal-channels';
import type { MemoryEntry } from '../../../shared/types/memory';
import { tryTo } from '../../../shared/values';
import { sendToMainWindow } from '../../ipc/main-window';
import { log } from '../../logging/logger';
import { isVaultMissing } from '../../vault/files/vault-folder';
import { deleteRow, writeRow } from '../memory-rows';
import { updateIndex } from '../search/memory-index';
import {
  findEntryByNote,
  forgetNotePaths,
  getMemoryEntry,
  withoutFlush,
  type MemoryDb,
} from '../store/memory-db';
import { memoryThread } from '../store/memory-thread';
import { isLocked, whenUnlocked } from '../store/when-unlocked';
import { saysSame, withNote } from './compare-notes';
import { isAggregate } from './memory-files';
import {
  backUpMemory,
  deleteNote,
  getMemoryDir,
  getMemoryFsContext,
  hasNoText,
  isMemoryNote,
  isSameFile,
  readEntryFile,
  toNotePath,
} from './memory-notes';

/**
 * A memory is a note: whoever changes the note, changes the memory, and whoever deletes or empties it, has the memory
 * forgotten. Only a forgotten text goes into the backups. Nobody asks which version is newer: an older commit brings a forgotten
 * memory back, and two computers that change the same one leave both texts.
 */

/** Length of a transaction that reads in notes. Each waits for the disk, so a short one reads several notes. */
const BATCH_MS = 8;

const logger = log.scope('memory');

/**
 * Whether there is nothing to read, because the whole memory folder is missing. Then the rows serve, and name no note any more:
 * otherwise the first note that is written anew would make all others look deleted.
 */
export function isFolderLost(db: MemoryDb): boolean {
  const place = getMemoryFsContext();
  if (!place) return true;
  if (existsSync(getMemoryDir(place.vaultPath, place.memoryDirName))) return false;
  if (!isVaultMissing(place.vaultPath)) forgetNotePaths(db);
  return true;
}

/**
 * Compares all notes with the rows. At the start of the program, when no editor can take that back any more, notes without a
 * text are deleted, and copies that say the same as their original.
 */
export async function takeInAllNotes(
  db: MemoryDb,
  { isStart = false, signal }: { isStart?: boolean; signal?: AbortSignal } = {},
): Promise<void> {
  const place = getMemoryFsContext();
  if (!place || (await whenUnlocked(() => isFolderLost(db)))) return;
  const { changed, surplus } = await memoryThread(db)('findChangedNotes', place.memoryDirName);
  if (isStart) for (const path of surplus) tryTo(() => deleteNote(path));
  await takeInNotes(db, [...changed, ...surplus], signal);
}

/** Reads in notes that were changed or deleted, without blocking the windows. Of a moved one, the new path comes first. */
export async function takeInNotes(
  db: MemoryDb,
  paths: readonly string[],
  signal?: AbortSignal,
): Promise<void> {
  const waiting = paths.toReversed();
  let count = 0;
  const takeInSome = db.transaction(() => {
    if (isFolderLost(db)) waiting.length = 0;
    const end = performance.now() + BATCH_MS;
    for (let path = waiting.pop(); path !== undefined; path = waiting.pop()) {
      if (takeInOrWarn(db, path)) count += 1;
      if (performance.now() > end) return;
    }
  });
  while (waiting.length > 0) {
    signal?.throwIfAborted();
    await whenUnlocked(() => withoutFlush(db, () => takeInSome.immediate()));
    await nextTurn();
  }
  if (count === 0) return;
  logger.info(`took in ${count} memory notes`);
  sendToMainWindow(MEMORIES_CHANGED);
  void updateIndex();
}

function takeInOrWarn(db: MemoryDb, path: string): boolean {
  try {
    return takeInNote(db, path);
  } catch (error) {
    if (isLocked(error) || isDatabaseDamage(error)) throw error;
    logger.warn('A memory note could not be read in:', path, error);
    return false;
  }
}

/** The memory as its note has it now. Null when there is none, or no longer. */
export function readNewest(db: MemoryDb, id: string): MemoryEntry | null {
  const place = getMemoryFsContext();
  const notePath = getMemoryEntry(db, id)?.note_path;
  if (place && notePath && !isFolderLost(db)) takeInNote(db, join(place.vaultPath, notePath));
  return getMemoryEntry(db, id);
}

/** Returns whether the memory has changed. */
function takeInNote(db: MemoryDb, path: string): boolean {
  const vaultPath = getMemoryFsContext()?.vaultPath ?? '';
  const notePath = toNotePath(vaultPath, path);
  const row = findEntryByNote(db, notePath);
  const note = readEntryFile(path, row ?? undefined);
  if (note ? hasNoText(note) : !existsSync(path)) {
    if (row) forget(db, row);
    return row !== null;
  }
  if (!note || isAggregate(basename(path)) || !(row || isMemoryNote(path, note))) return false;
  const named = row ?? getMemoryEntry(db, note.id);
  const isCopy = !row && named !== null && hasOtherNote(vaultPath, named, path);
  if (isCopy && saysSame(note, named)) return false;
  const id = (!isCopy && note.id) || randomUUID();
  const entry = { ...withNote(named && !isCopy ? named : { ...note, id }, note), note_path: notePath };
  if (isDeepStrictEqual(entry, row)) return false;
  writeRow(db, entry);
  return true;
}

const hasOtherNote = (vaultPath: string, { note_path }: MemoryEntry, path: string): boolean => {
  const own = note_path === null ? undefined : join(vaultPath, note_path);
  return own !== undefined && existsSync(own) && !isSameFile(own, path);
};

function forget(db: MemoryDb, entry: MemoryEntry): void {
  backUpMemory(entry);
  deleteRow(db, entry);
  logger.info(`memory forgotten with its note: ${entry.note_path}`);
}
