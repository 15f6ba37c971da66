import { statSync } from 'node:fs';

import { messageOf } from '../../../shared/values';
import { readNote, type IndexedNote } from './read-note';

export interface NoteBatch {
  notes: IndexedNote[];
  failures: { path: string; message: string }[];
}

/** Fewer notes per transaction cost more time, and more of them gain none. */
export const BATCH_NOTES = 500;
const BATCH_CHARACTERS = 20_000_000;

/** Reads notes before any of a batch is written, so that one that cannot be read spoils none of the others. */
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
      characters += note.body.length;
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
