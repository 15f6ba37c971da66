import { randomUUID } from 'node:crypto';
import {
  accessSync,
  closeSync,
  constants,
  fchmodSync,
  fchownSync,
  fstatSync,
  fsyncSync,
  futimesSync,
  openSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  type Stats,
  writeFileSync,
} from 'node:fs';
import { open, realpath, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { startOf } from '../../shared/cut-text';
import { FAILURES, textOf } from '../../shared/failures';
import { ageOf } from '../../shared/stopwatch';
import { codeOf, isRecord, tryTo } from '../../shared/values';
import { fileState } from './file-identity';
import { flushFolder, flushFolderSync } from './flush-to-disk';
import { rememberOwnChange } from './own-changes';

interface Options {
  /**
   * Permissions of the file, e.g. 0o600 for what only its owner may read. Otherwise an existing file keeps its own, and a
   * write-protected one is not replaced.
   */
  mode?: number;
  /**
   * The `fileState` that the file must still have right before it is replaced, or a FileChangedError is thrown; empty when there
   * must be none.
   */
  ifStill?: string;
}

interface Replacement extends Options {
  /** What the new file holds, for whoever follows the program's own changes. */
  text?: string | Uint8Array;
}

/** Another program has written the file since it was read. */
export class FileChangedError extends Error {}

// Beside the target, because a rename cannot cross disks.
const temporaryFor = (path: string) => join(dirname(path), `${startOfName(path)}${randomUUID()}.tmp`);
/** The temporary file of an atomic write. It is left behind when the process is killed before the rename. */
export const isTemporaryFile = (path: string): boolean => /\.[\da-f-]{36}\.tmp$/.test(path);
/** Shortened, because a long name with a suffix would exceed the file system's limit. */
const startOfName = (path: string) => `${startOf(basename(path), 40)}.`;

/**
 * Atomic write: after a crash the file holds either the old content or the new one, never a part. Once this has ended, the
 * new one outlasts a power cut.
 */
export const writeFileAtomic = (
  path: string,
  data: string | Uint8Array,
  options: Options = {},
): Promise<void> =>
  writeOnce(path, data, options).catch((error) => {
    if (!wasSwept(error)) throw error;
    return writeOnce(path, data, options);
  });

/** Whether somebody has deleted the temporary file before it was renamed, as `git clean` does. */
const wasSwept = (error: unknown): boolean =>
  isRecord(error) && error.code === 'ENOENT' && error.syscall === 'rename';

async function writeOnce(path: string, data: string | Uint8Array, options: Options): Promise<void> {
  const target = await realpath(path).catch(() => path); // writes through a symbolic link instead of replacing it
  const replaced = await stat(target).catch(() => undefined);
  if (replaced) refuseProtected(target, options);
  const temporary = temporaryFor(target);
  try {
    const file = await open(temporary, 'wx', options.mode ?? replaced?.mode);
    try {
      if (replaced) keepAttributes(file.fd, replaced, options.mode);
      await file.writeFile(data);
      await file.sync();
    } finally {
      await file.close();
    }
    await replaceFile(temporary, target, { ...options, text: data });
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
  await flushFolder(dirname(target));
}

async function replaceFile(source: string, target: string, options: Replacement): Promise<void> {
  for (const delayMs of retryDelays()) {
    if (replace(source, target, options)) return;
    await sleep(delayMs);
  }
  moveOver(source, target, options);
}

/** The synchronous form, for callers that cannot wait, such as the settings. */
export function writeFileAtomicSync(path: string, data: string | Uint8Array, options: Options = {}): void {
  try {
    writeOnceSync(path, data, options);
  } catch (error) {
    if (!wasSwept(error)) throw error;
    writeOnceSync(path, data, options);
  }
}

function writeOnceSync(path: string, data: string | Uint8Array, options: Options): void {
  const target = tryTo(() => realpathSync(path)) ?? path;
  const replaced = tryTo(() => statSync(target));
  if (replaced) refuseProtected(target, options);
  const temporary = temporaryFor(target);
  try {
    const file = openSync(temporary, 'wx', options.mode ?? replaced?.mode);
    try {
      if (replaced) keepAttributes(file, replaced, options.mode);
      writeFileSync(file, data);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    replaceFileSync(temporary, target, { ...options, text: data });
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
  flushFolderSync(dirname(target));
}

/** Renames a file that is complete to the place of another one. */
export function replaceFileSync(source: string, target: string, options: Replacement = {}): void {
  for (const delayMs of retryDelays()) {
    if (replace(source, target, options)) return;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delayMs);
  }
  moveOver(source, target, options);
}

/** A rename needs no right to write the replaced file, so it would get past the protection. */
function refuseProtected(target: string, { mode }: Options): void {
  if (mode !== undefined) return;
  try {
    accessSync(target, constants.W_OK);
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') throw error; // it has just been deleted
  }
}

/** On Windows nobody can replace a file while a virus scanner or a sync program looks at it, for a moment. */
const retryDelays = (): number[] => (process.platform === 'win32' ? [10, 20, 40, 80, 150, 300, 400] : []);

function replace(temporary: string, target: string, options: Replacement): boolean {
  try {
    moveOver(temporary, target, options);
    return true;
  } catch (error) {
    if (isRecord(error) && ['EPERM', 'EACCES', 'EBUSY'].includes(String(error.code))) return false;
    throw error;
  }
}

/** Synchronous, so that nothing comes between the last look and the rename: what is saved in between would be lost. */
function moveOver(temporary: string, target: string, { ifStill, text }: Replacement): void {
  const before = fileState(target) ?? '';
  if (ifStill !== undefined && before !== ifStill) {
    throw new FileChangedError(textOf(FAILURES.hasChanged, { name: basename(target) }));
  }
  renameSync(temporary, target);
  rememberOwnChange(target, { before, text });
}

/** Gives the new file the owner, group, permissions and creation date of the file that it replaces. */
function keepAttributes(file: number, replaced: Stats, mode = replaced.mode): void {
  const own = fstatSync(file);
  if (own.uid !== replaced.uid || own.gid !== replaced.gid) {
    tryTo(() => fchownSync(file, replaced.uid, replaced.gid)); // only root may give files away
  }
  tryTo(() => fchmodSync(file, mode)); // the umask may have taken permissions away, e.g. that of a group to write
  // macOS moves the creation date back together with the modification date; no other system lets us set it.
  if (process.platform === 'darwin') tryTo(() => futimesSync(file, replaced.atime, replaced.birthtime));
}

/** Removes temporary files that killed processes left beside this file. */
export function removeLeftovers(path: string): void {
  const folder = dirname(path);
  for (const name of tryTo(() => readdirSync(folder)) ?? []) {
    if (!name.startsWith(startOfName(path)) || !name.endsWith('.tmp')) continue;
    const leftover = join(folder, name);
    const writtenAt = tryTo(() => statSync(leftover).mtimeMs);
    const isAbandoned = writtenAt !== undefined && ageOf(writtenAt) > 60_000; // a younger one may be in use
    if (isAbandoned) rmSync(leftover, { force: true });
  }
}
