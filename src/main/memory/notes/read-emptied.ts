import { fileState, isOwnChange, writeFileAtomicSync } from '../../../platform/files';
import { startStopwatch, type Stopwatch } from '../../../shared/stopwatch';
import type { MemoryEntry } from '../../../shared/types/memory';
import { getMemoryEntry, type MemoryDb } from '../store/memory-db';
import { isEmptied } from '../store/memory-item';
import { entryToMarkdown } from './memory-files';
import { isWithoutProperties, readEntryFile } from './memory-notes';

interface Emptied {
  path: string;
  /** The memory as it was. */
  entry: MemoryEntry;
  since: Stopwatch;
}

/** The last note of which another program has left nothing. */
const lastEmptied = new WeakMap<MemoryDb, Emptied>();
/** Nobody clears two notes so quickly, but a sync service may bring one empty file after the other. */
const AT_ONCE_MS = 5000;

/**
 * Reads a note. One of which nothing is left gets its properties back, so that it says the same on every computer. It stays
 * without a text only when the agent or a person has just emptied it, to forget the memory: several at once, or one that is
 * found later, are damage, as after a power cut or on a full disk.
 */
export function readOrRefill(db: MemoryDb, path: string, isLive: boolean): MemoryEntry | null {
  const ifStill = fileState(path);
  const note = readEntryFile(path);
  const isBlank = note !== null && isEmptied(note) && isWithoutProperties(note);
  const entry = isBlank ? getMemoryEntry(db, note.id) : null;
  if (!entry) return note;
  const isMeant = isOwnChange(path) || (isLive && isOnlyOne(db, path, entry));
  writeFileAtomicSync(path, entryToMarkdown(isMeant ? { ...entry, content: '' } : entry), { ifStill });
  return readEntryFile(path);
}

/** When it is not, the one before gets its text again, too. */
function isOnlyOne(db: MemoryDb, path: string, entry: MemoryEntry): boolean {
  const last = lastEmptied.get(db);
  lastEmptied.set(db, { path, entry, since: startStopwatch() });
  if (!last || last.path === path || last.since() > AT_ONCE_MS) return true;
  const note = readEntryFile(last.path);
  if (note?.id === last.entry.id && isEmptied(note)) {
    writeFileAtomicSync(last.path, entryToMarkdown(last.entry));
  }
  return false;
}
