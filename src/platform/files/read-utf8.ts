import { readFile } from 'node:fs/promises';

/**
 * For text that will be written back. Read the usual way, a note in another encoding loses every letter that is not
 * plain Latin. A byte-order mark stays.
 */
export async function readUtf8(path: string): Promise<string> {
  const bytes = await readFile(path);
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch (cause) {
    throw new Error('The file is not UTF-8 text', { cause });
  }
}
