import { realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

import { tryTo } from '../../shared/values';
import { fileState } from './file-identity';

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
  if (!listener) return;
  const place = placeOf(path);
  listener({ ...known, path: place, after: fileState(place) });
}

/** The same for a file that was deleted for good, also when somebody has put it back in the same moment. */
export const rememberOwnDeletion = (path: string): void => listener?.({ path: placeOf(path) });

/** One name for a file, whichever links lead to it, also after it was deleted. */
function placeOf(path: string): string {
  const full = resolve(path);
  const folder = dirname(full);
  return tryTo(() => realpathSync(full)) ?? (folder === full ? full : join(placeOf(folder), basename(full)));
}
