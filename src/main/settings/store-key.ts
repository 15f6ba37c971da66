import { randomBytes, scryptSync } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { setAside, writeFileAtomicSync } from '../../platform/files';

const keyFile = (folder: string) => join(folder, 'settings.key');

/**
 * The encryption keys to try when reading the settings. The first one is used for writing, so that a
 * passphrase replaces the key on disk.
 */
export function readStoreKeys(folder: string, phrase?: string): Buffer[] {
  const given = phrase ? [scryptSync(phrase, 'marigrove settings', 32, { N: 4096 })] : []; // 10 ms at startup
  return [...given, ...storedKeys(keyFile(folder))];
}

function storedKeys(path: string): Buffer[] {
  try {
    const lines = readFileSync(path, 'latin1').split('\n');
    return lines.filter((line) => /^[0-9a-f]{64}$/.test(line)).map((line) => Buffer.from(line, 'hex'));
  } catch {
    return []; // missing or unreadable: the first change creates a new key
  }
}

/**
 * Creates an encryption key and writes it twice, because one damaged byte would otherwise make all settings unreadable.
 */
export function createStoreKey(folder: string): Buffer {
  const path = keyFile(folder);
  if (existsSync(path)) setAside(path);
  const key = randomBytes(32);
  writeFileAtomicSync(path, `${key.toString('hex')}\n`.repeat(2), { mode: 0o600 });
  return key;
}

const lockFile = (folder: string) => join(folder, 'settings.locked');

/** Whether the settings were last written with a passphrase. */
export const isLocked = (folder: string): boolean => existsSync(lockFile(folder));

/**
 * Where there was a passphrase from the beginning, no key lies on the disk. The mark may be missing there, too, after a kill or
 * in a copy of the settings without it. Both are made up for: with the key, somebody who has forgotten the passphrase can
 * delete the mark and begin anew.
 */
export function markOldLock(folder: string): void {
  if (existsSync(keyFile(folder))) return;
  createStoreKey(folder);
  markAsLocked(folder);
}

export function markAsLocked(folder: string): void {
  if (!isLocked(folder)) writeFileAtomicSync(lockFile(folder), 'The settings need their passphrase.\n');
}
