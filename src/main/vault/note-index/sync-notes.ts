import { readdirSync, statSync, type Dirent } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { readMeta, writeMeta, type NoteDatabase } from './database';
import type { NoteWriter } from './note-writer';
import { readNote, wholeMilliseconds, type IndexedNote } from './read-note';

export interface SyncReport {
  failureCount: number;
  /** The first few, for the log. */
  failures: { path: string; message: string }[];
}

/** Fewer notes per transaction cost more time, and more of them gain none. */
const BATCH_NOTES = 500;
const BATCH_CHARACTERS = 20_000_000;
const REPORTED_FAILURES = 3;

/**
 * Brings the index in line with the files of the vault. Everything is read synchronously, which takes a fraction of
 * the time; this belongs into a thread of its own. Between two batches other work of that thread gets its turn.
 */
export async function syncNotes(
  db: NoteDatabase,
  writer: NoteWriter,
  vaultPath: string,
  signal: AbortSignal,
): Promise<SyncReport> {
  const onDisk = listNotes(vaultPath);
  const known = new Map(db.prepare<[], [string, number]>('SELECT path, mtime_ms FROM notes').raw().all());
  const isForced = readMeta(db, 'need_meta_rescan') === '1';
  const report: SyncReport = { failureCount: 0, failures: [] };

  const breathe = async () => {
    await nextTurn();
    signal.throwIfAborted();
  };

  const existing = new Set(onDisk);
  const gone = [...known.keys()].filter((path) => !existing.has(path));
  for (let start = 0; start < gone.length; start += BATCH_NOTES) {
    writer.remove(gone.slice(start, start + BATCH_NOTES));
    await breathe();
  }

  let batch: IndexedNote[] = [];
  let characters = 0;
  for (const path of onDisk) {
    // Read before the first write of a batch: a note that cannot be read spoils none of the others.
    try {
      const note = readChangedNote(vaultPath, path, isForced ? undefined : known.get(path));
      if (!note) continue;
      batch.push(note);
      characters += note.body.length;
    } catch (error) {
      report.failureCount++;
      if (report.failures.length < REPORTED_FAILURES) {
        report.failures.push({ path, message: error instanceof Error ? error.message : String(error) });
      }
    }
    if (batch.length < BATCH_NOTES && characters < BATCH_CHARACTERS) continue;
    writer.write(batch);
    batch = [];
    characters = 0;
    await breathe();
  }
  writer.write(batch);

  writeMeta(db, 'last_full_scan', new Date().toISOString());
  if (isForced) writeMeta(db, 'need_meta_rescan', '0');
  return report;
}

/** Nothing when the note is as it was, or gone. */
export function readChangedNote(
  vaultPath: string,
  path: string,
  knownMtimeMs: number | undefined,
): IndexedNote | undefined {
  const file = `${vaultPath}/${path}`;
  const stats = statSync(file, { throwIfNoEntry: false });
  if (!stats || wholeMilliseconds(stats) === knownMtimeMs) return undefined;
  return readNote(file, path, stats);
}

/** The notes of a vault, without anything hidden and without following links. */
function listNotes(vaultPath: string): string[] {
  const notes: string[] = [];
  const visit = (folder: string) => {
    for (const entry of listFolder(`${vaultPath}/${folder}`)) {
      if (entry.name.startsWith('.')) continue;
      if (entry.isDirectory()) visit(`${folder}${entry.name}/`);
      else if (entry.isFile() && entry.name.endsWith('.md')) notes.push(folder + entry.name);
    }
  };
  visit('');
  return notes;
}

function listFolder(path: string): Dirent[] {
  try {
    return readdirSync(path, { withFileTypes: true });
  } catch {
    return [];
  }
}
