import { hash } from 'node:crypto';
import {
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  fstatSync,
  linkSync,
  openSync,
  readFileSync,
  rmSync,
  type Stats,
  statSync,
} from 'node:fs';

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
  /** Undefined for a file that is kept by a hard link, whose name is the hash. */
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

/** Undefined when the vault lies on another disk than the snapshot, or on one without hard links. */
function linkFile(fullPath: string, links: string, path: string): ReadFile | undefined {
  const name = linkNameOf(statSync(fullPath));
  if (!linkedFile(links, name) && !cloneFile(fullPath, `${links}/${name}${CLONE}`)) {
    rmSync(`${links}/${name}`, { force: true }); // another file may have been moved to that path when it was linked
    tryTo(() => linkSync(fullPath, `${links}/${name}`));
  }
  const stats = statSync(fullPath); // a new link changes the change time
  if (linkNameOf(stats) !== name || !linkedFile(links, name)) return undefined;
  return { path, times: timesIn(stats), mode: stats.mode & 0o777, hash: name };
}

const CLONE = '.clone';
let mayClone = true;

/** Some file systems copy a file without needing room for it (reflink), which lasts when somebody writes into the original. */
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

/** The clone or the link that still holds what a file has held; undefined when somebody has written into the very file. */
export function linkedFile(links: string, name: string): string | undefined {
  const link = `${links}/${name}`;
  if (existsSync(link + CLONE)) return link + CLONE;
  const stats = statSync(link, { throwIfNoEntry: false });
  return stats && linkNameOf(stats) === name ? link : undefined;
}

export function dropLinked(links: string, name: string): void {
  for (const path of [`${links}/${name}`, `${links}/${name}${CLONE}`]) rmSync(path, { force: true });
}

/** With size and time, because the inode of a deleted file is given to the next one. */
const linkNameOf = ({ ino, size, mtimeMs }: Stats): string => `file-${ino}-${size}-${mtimeMs}`;
