import { rememberOwnChange, writeFileAtomic } from '../../../platform/files';
import { log } from '../../logging/logger';
import { backUpTextSync } from '../../vault/files/back-up';
import { makeFolder } from '../../vault/files/vault-folder';
import { getListPath, getMemoriesDir } from '../memory-list';
import { readMark, writeMark, type MemoryDb } from '../store/memory-db';
import { computeContentHash } from '../store/memory-entry-utils';
import { memoryThread } from '../store/memory-thread';
import { whenUnlocked } from '../store/when-unlocked';
import { getMemoryFsContext, type MemoryFsContext } from './memory-notes';

/** Debounce delay: several changes in a row give one refresh. */
const REFRESH_AFTER_MS = 500;
/** Key for the hash of the list as the program has last written it. */
export const LIST = 'list';

let refresh: { db: MemoryDb; timer: NodeJS.Timeout } | undefined;

/** Schedules a rewrite of the notes about all memories and of the list, which still have one that was deleted or corrected. */
export function refreshOverviewsSoon(db: MemoryDb): void {
  clearTimeout(refresh?.timer);
  const timer = setTimeout(() => void refreshOverviewsNow(), REFRESH_AFTER_MS).unref();
  refresh = { db, timer };
}

/** Runs a scheduled refresh immediately. */
export async function refreshOverviewsNow(): Promise<void> {
  if (!refresh) return;
  const { db, timer } = refresh;
  clearTimeout(timer);
  refresh = undefined;
  const place = getMemoryFsContext();
  try {
    if (place) await writeAggregates(db, place, { onlyPresent: true });
    if (place) await writeList(db, place.vaultPath);
    await memoryThread(db)('tidyUp');
  } catch (error) {
    log.scope('memory').warn('The files about all memories could not be written:', error);
  }
}

/** Writes the notes about all memories that have changed; with `onlyPresent`, only existing ones. */
export async function writeAggregates(
  db: MemoryDb,
  { memoryDirName }: MemoryFsContext,
  { onlyPresent = false } = {},
): Promise<void> {
  const written = await memoryThread(db)('writeAggregates', memoryDirName, onlyPresent);
  for (const path of written) rememberOwnChange(path); // only the main thread can tell the guard
}

/** What another program has written into the list, and no memory says, lies among the backups then. */
async function writeList(db: MemoryDb, vaultPath: string): Promise<void> {
  const path = getListPath(vaultPath);
  const { text, isNew, lost } = await memoryThread(db)('renderList', path, readMark(db, LIST));
  if (lost !== undefined) backUpTextSync(path, lost, vaultPath);
  if (isNew) {
    makeFolder(getMemoriesDir(vaultPath), vaultPath);
    await writeFileAtomic(path, text);
  }
  await whenUnlocked(() => writeMark(db, LIST, computeContentHash(text)));
}
