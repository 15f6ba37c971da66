import { hash } from 'node:crypto';
import {
  closeSync,
  constants,
  copyFileSync,
  fstatSync,
  linkSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
  type Stats,
  statSync,
} from 'node:fs';
import { workerData } from 'node:worker_threads';

import { codeOf, tryTo } from '../../shared/values';
import { fullPathOf, keptAs } from './guarded-files';

/** Separates the paths in a request to another thread, which copies one string much faster than an array. */
export const SEPARATOR = '\0';

export const hashOf = (text: Uint8Array): string => hash('sha256', text, 'base64');
/** The hash of an empty text. */
export const EMPTY = hashOf(new Uint8Array());

export interface ReadFile {
  path: string;
  times: readonly number[];
  mode: number;
  /** Identifies the content: a file that was moved or copied has the same one. */
  hash: string;
  /** Undefined for a file that is kept beside the snapshot, under the name that is its hash, and for one that is too large. */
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
    if (!stats.isFile()) return undefined;
    const kept = keptAs(path, stats.size);
    if (kept === 'link') return linkFile(fullPath, links, path);
    const known = { path, times: timesIn(stats), mode: stats.mode & 0o777 };
    if (kept === 'sample') return { ...known, hash: sampleOf(file, stats.size) };
    const text = readFileSync(file);
    return { ...known, hash: hashOf(text), text };
  } finally {
    closeSync(file);
  }
}

/** Whether a file still begins with all that it held. Of a large one only the sample is compared. */
export function hasGrown(path: string, hash: string, former: Uint8Array | string | undefined): boolean {
  const content = typeof former === 'string' ? readFileSync(former) : former;
  const size = content?.length ?? Number(SAMPLE.exec(hash)?.[1] ?? Infinity);
  const file = openSync(path, 'r');
  try {
    if (fstatSync(file).size < size) return false;
    if (!content) return sampleOf(file, size) === hash;
    const start = Buffer.alloc(size);
    return readSync(file, start, 0, size, 0) === size && start.equals(content);
  } finally {
    closeSync(file);
  }
}

const SAMPLE = /^large-(\d+)-/;
const SAMPLE_BYTES = 64_000;
/** Too large to be kept. */
export const isLarge = (hash: string): boolean => SAMPLE.test(hash);

/** Identifies a large file, as far as it has this size, by its beginning and its end. */
function sampleOf(file: number, size: number): string {
  const sample = Buffer.alloc(2 * SAMPLE_BYTES);
  readSync(file, sample, 0, SAMPLE_BYTES, 0);
  readSync(file, sample, SAMPLE_BYTES, SAMPLE_BYTES, size - SAMPLE_BYTES);
  return `large-${size}-${hashOf(sample)}`;
}

/**
 * Keeps a file without reading it. A clone needs no room, but few file systems can make one (reflink). A copy lasts as well when
 * somebody writes into the very file, as `cp` and many programs for pictures do; a hard link, for which there is always room,
 * only when the file is deleted or replaced. On another disk there may be none of them. Undefined while somebody writes it.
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
