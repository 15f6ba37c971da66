import { randomBytes, scryptSync } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { setAside, writeFileAtomicSync } from '../../platform/files';

const keyFile = (folder: string) => join(folder, 'settings.key');

/**
 * The keys that may open the settings. The first one seals them from now on, so a key that is set in the environment
 * takes over from the one on disk.
 */
export function readStoreKeys(folder: string): Buffer[] {
  const phrase = process.env.MARIGROVE_SETTINGS_KEY;
  const given = phrase ? [scryptSync(phrase, 'marigrove settings', 32, { N: 4096 })] : []; // 10 ms of the start
  return [...given, ...storedKeys(keyFile(folder))];
}

function storedKeys(path: string): Buffer[] {
  try {
    const lines = readFileSync(path, 'latin1').split('\n');
    return lines.filter((line) => /^[0-9a-f]{64}$/.test(line)).map((line) => Buffer.from(line, 'hex'));
  } catch {
    return []; // missing, or not ours to read: the first change makes a new one
  }
}

/** Written twice, since one damaged byte would otherwise lock every setting away. */
export function createStoreKey(folder: string): Buffer {
  const path = keyFile(folder);
  if (existsSync(path)) setAside(path);
  const key = randomBytes(32);
  writeFileAtomicSync(path, `${key.toString('hex')}\n`.repeat(2), { mode: 0o600 });
  return key;
}
