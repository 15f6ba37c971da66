import { statSync } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { listNotes } from '../../../platform/files';
import { hasNewRules, markRulesApplied, readMeta, writeMeta, type NoteDatabase } from './database';
import type { NoteWriter } from './note-writer';
import { readAhead } from './read-ahead';
import { BATCH_NOTES, readInBatches, type NoteBatch } from './read-in-batches';
import { INDEXED_VERSION, type IndexedNote, versionOf } from './read-note';

export interface SyncReport {
  failureCount: number;
  /** The first few, for the log. */
  failures: NoteBatch['failures'];
}

interface SyncOptions {
  signal: AbortSignal;
  /** Notes that were updated or removed individually during the sync, which may have read an older version. */
  changedMeanwhile: Set<string>;
}

const REPORTED_FAILURES = 3;

/**
 * Syncs the index with the files of the vault. Reads synchronously, which is much faster, so it has to run in a worker
 * thread. Between two batches it yields to the other tasks of that thread.
 */
export async function syncNotes(
  db: NoteDatabase,
  writer: NoteWriter,
  vaultPath: string,
  { signal, changedMeanwhile }: SyncOptions,
): Promise<SyncReport> {
  changedMeanwhile.clear();
  const onDisk = listNotes(vaultPath);
  const known = new Map(
    db.prepare<[], [string, string]>(`SELECT path, ${INDEXED_VERSION} FROM notes`).raw().all(),
  );
  const isForced = readMeta(db, 'need_meta_rescan') === '1';
  const isReadAgain = hasNewRules(db);
  const changed =
    isForced || isReadAgain ? onDisk : onDisk.filter((path) => hasChanged(vaultPath, path, known.get(path)));
  const present = new Set(onDisk);
  const gone = [...known.keys()].filter((path) => !present.has(path));
  const keepsText = ({ row }: IndexedNote) =>
    !isForced && known.get(row.path)?.startsWith(`${row.mtime_ms}/${row.file_size}/`) === true;

  const isOurs = (path: string) => !changedMeanwhile.has(path);
  const yieldToOtherTasks = async () => {
    await nextTurn();
    signal.throwIfAborted();
  };
  const report: SyncReport = { failureCount: 0, failures: [] };
  const isLong = changed.length > BATCH_NOTES;
  for await (const { notes, failures } of (isLong ? readAhead : readInBatches)(vaultPath, changed)) {
    writer.write(
      notes.filter(({ row }) => isOurs(row.path)),
      keepsText,
    );
    report.failureCount += failures.length;
    report.failures.push(...failures.slice(0, REPORTED_FAILURES - report.failures.length));
    await yieldToOtherTasks();
  }
  // Last, because `files_gone` keeps one file for each path: the one that has left it here may be among the new notes.
  for (let start = 0; start < gone.length; start += BATCH_NOTES) {
    writer.remove(gone.slice(start, start + BATCH_NOTES).filter(isOurs));
    await yieldToOtherTasks();
  }

  writeMeta(db, 'last_full_scan', new Date().toISOString());
  if (isForced) writeMeta(db, 'need_meta_rescan', '0');
  if (isReadAgain) markRulesApplied(db);
  return report;
}

function hasChanged(vaultPath: string, path: string, knownVersion: string | undefined): boolean {
  if (knownVersion === undefined) return true;
  const stats = statSync(`${vaultPath}/${path}`, { throwIfNoEntry: false });
  return stats !== undefined && versionOf(stats) !== knownVersion;
}
