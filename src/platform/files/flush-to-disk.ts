import { closeSync, fsyncSync, openSync } from 'node:fs';
import { open, readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { tryTo } from '../../shared/values';

/** Fsync: after a power cut the file still holds what it holds now. */
export async function flushFile(path: string): Promise<void> {
  const isWindows = process.platform === 'win32'; // flushes only what is open for writing
  const file = await open(path, isWindows ? 'r+' : 'r');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/**
 * The same for the names in a folder: without it a new or renamed file may be missing after a power cut, although its
 * content was flushed. Windows and some network drives have nothing like it, so a failure is none.
 */
export const flushFolder = (path: string): Promise<void> => flushFile(path).catch(() => {});

/** For a copied folder, before the original is deleted. */
export async function flushTree(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (entry.isFile()) await flushFile(path);
    if (entry.isDirectory()) await flushFolder(path);
  }
  await flushFolder(folder);
}

export function flushFolderSync(path: string): void {
  const folder = tryTo(() => openSync(path, 'r'));
  if (folder === undefined) return;
  tryTo(() => fsyncSync(folder));
  closeSync(folder);
}
