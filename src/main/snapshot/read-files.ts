import { hash } from 'node:crypto';
import {
  closeSync,
  constants,
  copyFileSync,
  fstatSync,
  linkSync,
  openSync,
  readFileSync,
  rmSync,
  type Stats,
  statSync,
} from 'node:fs';
import { workerData } from 'node:worker_threads';

import { codeOf, tryTo } from '../../shared/values';
import { fullPathOf, keptAs } from './guarded-files';

/** Separates the paths in a request to another thread, which copies one string much faster than an array. */
export const SEPARATOR = '\0';

/** SQLite cannot store a longer text. */
const MAX_BYTES = 500_000_000;

export const hashOf = (text: Uint8Array): string => hash('sha256', text, 'base64');
/** The hash of an empty text. */
export const EMPTY = hashOf(new Uint8Array());

export interface ReadFile {
  path: string;
  times: readonly number[];
  mode: number;
  /** Identifies the content: a file that was moved or copied has the same one. */
  hash: string;
  /** Undefined for a file that is kept beside the snapshot, under the name that is its hash. */
  text?: Uint8Array;
}

/** How many numbers tell whether a file has changed: modification time, change time, size and inode. */
export const TIMES = 4;

export const timesIn = ({ mtimeMs, ctimeMs, size, ino }: Stats): number[] => [mtimeMs, ctimeMs, size, ino];

/** Those of all the files, one after another; zeros for one that is gone. */
export function readTimes(vault: string, paths: string): Float64Array {
  const list = paths.split(SEPARATOR);
  const times = new Float64Array(list.length * TIMES);
  list.forEach((path, index) => {
    const stats = statSync(fullPathOf(vault, path), { throwIfNoEntry: false });
    if (stats) times.set(timesIn(stats), index * TIMES);
  });
  return times;
}

/** The files that can be read. `links` is the folder for the hard links. */
export const readFiles = (vault: string, links: string, paths: string): ReadFile[] =>
  paths.split(SEPARATOR).flatMap((path) => tryTo(() => readFile(vault, links, path)) ?? []);

export function readFile(vault: string, links: string, path: string): ReadFile | undefined {
  const fullPath = fullPathOf(vault, path);
  const file = openSync(fullPath, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)); // may be a pipe by now
  try {
    const stats = fstatSync(file);
    const kept = keptAs(path, stats.size);
    if (!stats.isFile() || stats.size > MAX_BYTES || !kept) return undefined;
    const mode = stats.mode & 0o777;
    if (kept === 'link') return linkFile(fullPath, links, path);
    const text = readFileSync(file);
    return { path, times: timesIn(stats), mode, hash: hashOf(text), text };
  } finally {
    closeSync(file);
  }
}

/**
 * Keeps a file without reading it. A clone needs no room, but few file systems can make one (reflink). A copy lasts as well when
 * somebody writes into the very file, as `cp` and many programs for pictures do; a hard link, for which there is always room,
 * only when the file is deleted or replaced. Undefined when none can be made.
 */
function linkFile(fullPath: string, links: string, path: string): ReadFile | undefined {
  const name = linkNameOf(statSync(fullPath));
  const link = `${links}/${name}`;
  const isKept = linkedFile(links, name) !== undefined;
  if (!isKept && !cloneFile(fullPath, link + CLONE) && !copyFile(fullPath, link + COPY)) {
    rmSync(link, { force: true }); // another file may have been moved to that path when it was linked
    tryTo(() => linkSync(fullPath, link));
  }
  const stats = statSync(fullPath); // a new link changes the change time
  if (linkNameOf(stats) !== name) {
    if (!isKept) dropLinked(links, name); // an earlier copy is all that is left of the former content
    return undefined;
  }
  if (!linkedFile(links, name)) return undefined;
  return { path, times: timesIn(stats), mode: stats.mode & 0o777, hash: name };
}

const CLONE = '.clone';
export const COPY = '.copy';
/** Unlike a hard link, which is the very file that a command may write to. */
export const isCopy = (path: string): boolean => path.endsWith(COPY) || path.endsWith(CLONE);
let mayClone = true;

function cloneFile(source: string, target: string): boolean {
  if (!mayClone) return false;
  try {
    copyFileSync(source, target, constants.COPYFILE_FICLONE_FORCE);
    return true;
  } catch (error) {
    mayClone = codeOf(error) === 'ENOENT'; // the file has just been deleted
    return false;
  }
}

/** How many kilobytes may still be copied. The threads that read files share it. */
export const copyRoom =
  workerData instanceof Int32Array ? workerData : new Int32Array(new SharedArrayBuffer(4));
const roomFor = (bytes: number): number => Math.ceil(bytes / 1000);

function copyFile(source: string, target: string): boolean {
  const needed = roomFor(tryTo(() => statSync(source).size) ?? 0);
  const isRoom = Atomics.sub(copyRoom, 0, needed) >= needed;
  if (isRoom && tryTo(() => [copyFileSync(source, target)])) return true;
  if (isRoom) rmSync(target, { force: true }); // half a copy
  Atomics.add(copyRoom, 0, needed);
  return false;
}

/** What still holds the content that a file had; undefined when somebody has written into the very file. */
export function linkedFile(links: string, name: string): string | undefined {
  const link = `${links}/${name}`;
  const isWhole = (path: string) => name.split('-')[2] === String(sizeOf(path)); // not after a power cut
  const copy = [link + CLONE, link + COPY].find(isWhole);
  if (copy) return copy;
  const stats = statSync(link, { throwIfNoEntry: false });
  return stats && linkNameOf(stats) === name ? link : undefined;
}

export function dropLinked(links: string, name: string): void {
  const link = `${links}/${name}`;
  Atomics.add(copyRoom, 0, roomFor(sizeOf(link + COPY) ?? 0));
  for (const path of [link, link + CLONE, link + COPY]) rmSync(path, { force: true });
}

const sizeOf = (path: string): number | undefined => statSync(path, { throwIfNoEntry: false })?.size;

/** With size and time, because the inode of a deleted file is given to the next one. */
const linkNameOf = ({ ino, size, mtimeMs }: Stats): string => `file-${ino}-${size}-${mtimeMs}`;
