import { statSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';

import { FileChangedError, fileState, readUtf8, writeFileAtomic } from '../../../platform/files';
import { FAILURES, errorOf } from '../../../shared/failures';
import { ageOf } from '../../../shared/stopwatch';
import { changeFile } from './change-file';

const MAX_ATTEMPTS = 50;
/** A file that was written less than this ago may not be complete yet. */
const WRITING_MS = 100;
const MAX_WAITS = 10;

/**
 * Reads a note or another text file, changes it and writes it back, without undoing what anybody else saves at the same
 * moment: this program's own changes wait for each other, and when another program has written the file meanwhile,
 * `change` is called again with the new text. Nothing is written when it returns the text as it was, throws, or when the
 * signal is aborted.
 */
export const changeText = (
  path: string,
  change: (text: string) => string | Promise<string>,
  signal?: AbortSignal,
): Promise<void> =>
  changeFile(
    path,
    async () => {
      for (let attempt = 1; !(await tryToChange(path, change, signal)); attempt++) {
        if (attempt === MAX_ATTEMPTS) throw errorOf(FAILURES.keepsChanging);
      }
    },
    signal,
  );

async function tryToChange(
  path: string,
  change: (text: string) => string | Promise<string>,
  signal?: AbortSignal,
): Promise<boolean> {
  await untilWritten(path);
  const ifStill = fileState(path); // before reading: what is written while it is read counts as a change
  const text = await readUtf8(path);
  const changed = await change(text);
  if (changed === text) return true;
  signal?.throwIfAborted(); // a slow disk may have held this up until after the queue went on
  try {
    await writeFileAtomic(path, changed, { ifStill });
    return true;
  } catch (error) {
    if (error instanceof FileChangedError) return false;
    throw error;
  }
}

/**
 * Waits for a write in progress: many programs save a file by emptying it and writing it anew. An empty note read in
 * between would replace the file, and what they write after that would be lost with it.
 */
async function untilWritten(path: string): Promise<void> {
  for (let waits = 0; waits < MAX_WAITS; waits++) {
    const writtenAt = statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
    if (Math.abs(ageOf(writtenAt)) > WRITING_MS) return;
    await sleep(WRITING_MS);
  }
}
