import { statSync } from 'node:fs';

import { messageOf } from '../../../shared/values';
import { readNote, type IndexedNote } from './read-note';

export interface NoteBatch {
  notes: IndexedNote[];
  failures: { path: string; message: string }[];
}

/** Batch size of a transaction. Smaller ones are slower, larger ones are not faster. */
export const BATCH_NOTES = 500;
const BATCH_CHARACTERS = 20_000_000;

/** Reads notes in batches, before any of them is written, so that an unreadable note does not affect the others. */
export function* readInBatches(vaultPath: string, paths: string[]): Generator<NoteBatch> {
  let batch: NoteBatch = { notes: [], failures: [] };
  let characters = 0;
  for (const path of paths) {
    try {
      const file = `${vaultPath}/${path}`;
      const stats = statSync(file, { throwIfNoEntry: false });
      if (!stats) continue;
      const note = readNote(file, path, stats);
      batch.notes.push(note);
      characters += note.text.length;
    } catch (error) {
      batch.failures.push({ path, message: messageOf(error) });
    }
    if (batch.notes.length < BATCH_NOTES && characters < BATCH_CHARACTERS) continue;
    yield batch;
    batch = { notes: [], failures: [] };
    characters = 0;
  }
  yield batch;
}
