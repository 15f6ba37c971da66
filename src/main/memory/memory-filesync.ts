import { existsSync } from 'node:fs';
import { basename, relative } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { createPacer } from '../../platform/threads';
import type { MemoryEntry } from '../../shared/types/memory';
import { log } from '../logging/logger';
import type { FileChange } from '../vault/watching/folder-watch-worker';
import { watchFolder } from '../vault/watching/watch-folder';
import { refreshAggregatesSoon } from './aggregate-notes';
import { updateStoredItem } from './legacy-store';
import { getMemoryEntry, insertMemoryEntry, type MemoryDb } from './memory-db';
import { computeContentHash, estimateTokenCount, normalizeMemoryState } from './memory-entry-utils';
import { asInNote, isAggregate } from './memory-files';
import { indexEntry, updateIndex } from './memory-index';
import {
  forgetNote,
  getMemoryFsContext,
  getMemoryDir,
  isNoteKnown,
  isOwnNote,
  readEntryFile,
  rememberNotes,
  writeEntryFile,
} from './memory-notes';
import { getActiveEmbeddingModelId, getMemorySystemConfig } from './memory-settings';
import { memoryThread } from './memory-thread';
import { withdrawText } from './withdrawn-texts';

const DEBOUNCE_MS = 400;
/** Notes per transaction, because each transaction waits for the disk. */
const BATCH_NOTES = 20;

const logger = log.scope('memory');

let stopWatching: (() => void) | undefined;
let reportReplaced: (db: MemoryDb, content: string) => void = () => {};

/** Registers the callback for the old text of a memory whose note was edited. */
export function onTextReplaced(report: typeof reportReplaced): void {
  reportReplaced = report;
}

/** Writes the notes of all memories without blocking the windows. Each row is read just before, in case it changed. */
export async function exportDbToFiles(
  db: MemoryDb,
  vaultPath: string,
  memoryDirName: string,
  signal?: AbortSignal,
): Promise<number> {
  const entries = await memoryThread(db)('listEntryIds');
  const giveWay = createPacer();
  for (const { id } of entries) {
    signal?.throwIfAborted();
    try {
      const entry = getMemoryEntry(db, id);
      if (entry) writeEntryFile(vaultPath, memoryDirName, entry);
    } catch (error) {
      logger.warn(`记忆 .md 写入失败（DB 已写）: ${id}`, error);
    }
    await giveWay();
  }
  await memoryThread(db)('writeAggregates', memoryDirName, false);
  return entries.length;
}

/** Imports the notes that were edited while no watcher was running. A new store imports every note. */
export async function takeInEditedNotes(
  db: MemoryDb,
  folder: string,
  { isNewStore = false, signal }: { isNewStore?: boolean; signal?: AbortSignal } = {},
): Promise<void> {
  if (!existsSync(folder)) return;
  const { paths, edited } = await memoryThread(db)('findNotes', folder, isNewStore);
  for (const [id, ofMemory] of paths) {
    if (!isNoteKnown(id)) rememberNotes(id, ofMemory); // a note written in the meantime may have another path
  }
  for (let start = 0; start < edited.length; start += BATCH_NOTES) {
    signal?.throwIfAborted();
    const batch = edited.slice(start, start + BATCH_NOTES);
    db.transaction(() => batch.forEach((path) => takeInOrWarn(db, path))).immediate();
    await nextTurn();
  }
  if (edited.length > 0) logger.info(`took in ${edited.length} memory notes`);
}

function takeInOrWarn(db: MemoryDb, path: string): void {
  try {
    takeInNote(db, path);
  } catch (error) {
    logger.warn('A memory note could not be read in:', path, error);
  }
}

/**
 * Starts the file watcher, unless it is already running. A vault without a memory folder needs no watcher thread; the
 * first note starts it.
 */
export function watchNotes(db: MemoryDb): void {
  const place = getMemoryFsContext();
  if (stopWatching || !place || !existsSync(getMemoryDir(place.vaultPath, place.memoryDirName))) return;
  startMemoryFileWatcher(db, place.vaultPath, place.memoryDirName);
  refreshAggregatesSoon(db); // the program may have been closed right after a deletion
}

/** Starts the file watcher, which imports edited notes. */
export function startMemoryFileWatcher(db: MemoryDb, vaultPath: string, memoryDirName: string): void {
  stopMemoryFileWatcher();
  const folder = getMemoryDir(vaultPath, memoryDirName);
  const timers = new Map<string, NodeJS.Timeout>();
  const syncSoon = (path: string) => {
    clearTimeout(timers.get(path));
    const sync = () => {
      timers.delete(path);
      syncFile(db, path, getActiveEmbeddingModelId(getMemorySystemConfig())).catch((error) =>
        logger.debug('memory watcher sync failed', error),
      );
    };
    timers.set(path, setTimeout(sync, DEBOUNCE_MS));
  };
  const catchUp = () => {
    takeInEditedNotes(db, folder)
      .then(updateIndex)
      .catch((error) => logger.debug('memory watcher sync failed', error));
  };
  const stopFolderWatch = watchFolder({ folder, isShallow: false }, (event) => {
    if ('failure' in event) return logger.warn('Watching the memory notes failed:', event.failure);
    if ('isReady' in event) return catchUp(); // edits during the watcher's first scan are not reported
    if (!isMemoryNote(event.change)) return;
    const { type, path } = event.change;
    if (type !== 'unlink') return syncSoon(path);
    if (existsSync(path)) return; // some editors replace the file when saving
    forgetNote(path);
    logger.info(`memory file removed (DB row 保留，可手动同步): ${relative(folder, path)}`);
  });
  stopWatching = () => {
    stopFolderWatch();
    for (const timer of timers.values()) clearTimeout(timer);
  };
  logger.info(`memory file watcher started: ${folder}`);
}

export function stopMemoryFileWatcher(): void {
  stopWatching?.();
  stopWatching = undefined;
}

const isMemoryNote = ({ type, path }: FileChange): boolean =>
  !type.endsWith('Dir') && path.endsWith('.md') && !isAggregate(basename(path));

/** Imports an edited note and embeds its text. */
export async function syncFile(db: MemoryDb, path: string, embeddingModelId: string | null): Promise<void> {
  const entry = takeInNote(db, path);
  if (!entry || !embeddingModelId) return;
  try {
    await indexEntry(db, entry, embeddingModelId);
  } catch (error) {
    logger.warn(`watcher re-embed 失败（entry 已更新）: ${entry.id}`, error);
  }
}

/**
 * Imports a note when its text differs from the stored one, and returns the changed memory. Changes of the frontmatter
 * alone are ignored, and so are the program's own writes, which the watcher reports too.
 */
export function takeInNote(db: MemoryDb, path: string): MemoryEntry | undefined {
  const note = readEntryFile(path);
  if (!note?.id || !isOwnNote(note.id, path)) return undefined;
  const row = getMemoryEntry(db, note.id);
  if (row && asInNote(row.content) === note.content) return undefined;

  const entry = {
    ...note,
    content_hash: computeContentHash(note.content),
    token_count: estimateTokenCount(note.content),
    state: normalizeMemoryState(note.state),
  };
  insertMemoryEntry(db, entry);
  if (row) withdrawText(row.content);
  const isEdited = row !== null || note.content_hash !== entry.content_hash;
  if (isEdited) updateStoredItem(entry);
  if (row) reportReplaced(db, row.content);
  refreshAggregatesSoon(db);
  return entry;
}
