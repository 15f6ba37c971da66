import { log } from '../../logging/logger';
import type { MemoryDb } from '../store/memory-db';
import { memoryThread } from '../store/memory-thread';
import { getMemoryFsContext } from './memory-notes';

/** Debounce delay: several changes in a row give one refresh. */
const REFRESH_AFTER_MS = 2000;

let refresh: { db: MemoryDb; timer: NodeJS.Timeout } | undefined;

/** Schedules a rewrite of the aggregate notes, which still contain a memory that was deleted or corrected. */
export function refreshAggregatesSoon(db: MemoryDb): void {
  clearTimeout(refresh?.timer);
  const timer = setTimeout(() => void refreshAggregatesNow(), REFRESH_AFTER_MS).unref();
  refresh = { db, timer };
}

/** Runs a scheduled refresh immediately. */
export async function refreshAggregatesNow(): Promise<void> {
  if (!refresh) return;
  const { db, timer } = refresh;
  clearTimeout(timer);
  refresh = undefined;
  const place = getMemoryFsContext();
  try {
    if (place) await memoryThread(db)('writeAggregates', place.memoryDirName, true);
    await memoryThread(db)('tidyUp');
  } catch (error) {
    log.scope('memory').warn('The notes about all memories could not be written:', error);
  }
}
