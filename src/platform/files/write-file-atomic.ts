import { randomUUID } from 'node:crypto';
import {
  closeSync,
  fsyncSync,
  openSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { open, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import { startOf } from '../../shared/cut-text';

interface Options {
  /** Permissions of the file, e.g. 0o600 for what only its owner may read; an existing file keeps its own. */
  mode?: number;
}

// Beside the target, because a rename cannot cross disks.
const temporaryFor = (path: string) => join(dirname(path), `${startOfName(path)}${randomUUID()}.tmp`);
/** What a whole file is written to before it takes its name; after a kill it may stay. */
export const isTemporaryFile = (path: string): boolean => /\.[\da-f-]{36}\.tmp$/.test(path);
/** Not the whole name, which may be as long as names can be. */
const startOfName = (path: string) => `${startOf(basename(path), 40)}.`;

/** The file holds the old content or the new one, never half of either, whatever happens on the way. */
export async function writeFileAtomic(
  path: string,
  data: string | Uint8Array,
  options: Options = {},
): Promise<void> {
  const target = await realpath(path).catch(() => path); // a link stays a link
  const mode = options.mode ?? (await stat(target).catch(() => undefined))?.mode;
  const temporary = temporaryFor(target);
  try {
    const file = await open(temporary, 'wx', mode);
    try {
      await file.writeFile(data);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(temporary, target);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/** For callers that must be done when they return, such as the settings. */
export function writeFileAtomicSync(path: string, data: string | Uint8Array, options: Options = {}): void {
  const target = existing(() => realpathSync(path)) ?? path;
  const mode = options.mode ?? existing(() => statSync(target))?.mode;
  const temporary = temporaryFor(target);
  try {
    const file = openSync(temporary, 'wx', mode);
    try {
      writeFileSync(file, data);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporary, target);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

/** Removes what killed writers of this file left beside it. */
export function removeLeftovers(path: string): void {
  const folder = dirname(path);
  for (const name of existing(() => readdirSync(folder)) ?? []) {
    if (!name.startsWith(startOfName(path)) || !name.endsWith('.tmp')) continue;
    const leftover = join(folder, name);
    const writtenAt = existing(() => statSync(leftover).mtimeMs);
    const isAbandoned = writtenAt !== undefined && Date.now() - writtenAt > 60_000; // a younger one may be in use
    if (isAbandoned) rmSync(leftover, { force: true });
  }
}

function existing<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
