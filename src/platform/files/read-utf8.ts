import { FAILURES, errorOf } from '../../shared/failures';
import { readPlainFile, readPlainFileSync } from './read-plain-file';

/**
 * Reads a text that will be written back, and throws if its encoding is not UTF-8: `readFile` would replace unknown
 * characters, and saving would lose them. A byte-order mark (BOM) stays.
 */
export const readUtf8 = async (path: string): Promise<string> => decode(await readPlainFile(path));

export const readUtf8Sync = (path: string): string => decode(readPlainFileSync(path));

function decode(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch (cause) {
    throw errorOf(FAILURES.notUtf8, undefined, { cause });
  }
}
