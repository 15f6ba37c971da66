import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';

/**
 * For text that will be written back. Read the usual way, a note in another encoding loses every letter that is not
 * plain Latin. A byte-order mark stays.
 */
export const readUtf8 = async (path: string): Promise<string> => decode(await readFile(path));

export const readUtf8Sync = (path: string): string => decode(readFileSync(path));

function decode(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch (cause) {
    throw new Error('The file is not UTF-8 text', { cause });
  }
}
