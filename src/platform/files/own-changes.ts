import { existsSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

import { tryTo } from '../../shared/values';
import { fileState } from './file-identity';

/** Whoever asks wants to know of changes that were made a moment ago. */
const MAX_STATES = 10_000;
/**
 * The state in which the program has left each file that it wrote, renamed or deleted; undefined when none is there. The last
 * ones that it changed.
 */
const statesLeft = new Map<string, string | undefined>();

/** What is known of a change that the program itself has made. */
export interface OwnChange {
  /** With symbolic links resolved. */
  path: string;
  /** The `fileState` before the change, where it is known; empty when there was no file. */
  before?: string;
  /** The one that it has left; undefined when the file, or the folder, is gone. */
  after?: string;
  /** The whole new text, where the writer has it at hand. */
  text?: string | Uint8Array;
  /** Lines that were added to the end, when nothing else has changed. */
  added?: string;
}

type Listener = (change: OwnChange) => void;
let listener: Listener | undefined;

/** Tells one listener of each change of the program's own, right after it. Returns how to stop. */
export function followOwnChanges(follow: Listener): () => void {
  listener = follow;
  return () => {
    if (listener === follow) listener = undefined;
  };
}

/** To be called right after a change, before anybody else can have made the next one. `writeFileAtomic` does it by itself. */
export function rememberOwnChange(path: string, known: Omit<OwnChange, 'path' | 'after'> = {}): void {
  const place = placeOf(path);
  remember(place, fileState(place), known);
}

/** The same for a file that was deleted for good, also when somebody has put it back in the same moment. */
export const rememberOwnDeletion = (path: string): void => remember(placeOf(path), undefined, {});

function remember(place: string, after: string | undefined, known: Partial<OwnChange>): void {
  statesLeft.delete(place); // the newest one is the last
  statesLeft.set(place, after);
  const [oldest = ''] = statesLeft.keys();
  if (statesLeft.size > MAX_STATES) statesLeft.delete(oldest);
  listener?.({ ...known, path: place, after });
}

/** Whether this program was the last to change the file, since it was started. Another program may have read it meanwhile. */
export function isOwnChange(path: string): boolean {
  const place = placeOf(path);
  if (statesLeft.has(place) && statesLeft.get(place) === fileState(place)) return true;
  const folder = dirname(place); // it may have been deleted as a whole
  return folder !== place && !existsSync(folder) && isOwnChange(folder);
}

/** One name for a file, whichever links lead to it, also after it was deleted. */
function placeOf(path: string): string {
  const full = resolve(path);
  const folder = dirname(full);
  return tryTo(() => realpathSync(full)) ?? (folder === full ? full : join(placeOf(folder), basename(full)));
}
