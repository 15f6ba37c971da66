import { open, stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';

import { startOf } from '../../../shared/cut-text';
import { safeJoinVault } from '../../vault/vault-path';

const MAX_LENGTH = 10_000;
/** Enough for that many letters of any script, so that a film among the notes is not read whole. */
const BYTES_TO_READ = 4 * MAX_LENGTH;

/** The files that a person attached. One that is gone is left out. */
export async function readReferencedDocs(
  vaultPath: string,
  paths: readonly string[],
): Promise<{ title: string; content: string }[]> {
  const docs = await Promise.all(paths.map((path) => readReference(vaultPath, path).catch(() => undefined)));
  return docs.filter((doc) => doc !== undefined);
}

/** Only text from inside the vault comes with its content; of everything else the model learns where it is. */
async function readReference(vaultPath: string, path: string): Promise<{ title: string; content: string }> {
  const fullPath = resolve(vaultPath, path);
  const isReadable = (await stat(fullPath)).isFile() && safeJoinVault(vaultPath, path) !== undefined;
  const text = isReadable ? await readText(fullPath) : undefined;
  return { title: basename(fullPath).replace(/\.md$/, ''), content: text ?? whereItIs(fullPath) };
}

const whereItIs = (fullPath: string) =>
  `Path: ${fullPath}\n(Its content is not included here. Open it with your tools when you need it.)`;

/** The beginning of a text; undefined for a file that holds something else. */
async function readText(path: string): Promise<string | undefined> {
  const file = await open(path);
  try {
    const { bytesRead, buffer } = await file.read(Buffer.alloc(BYTES_TO_READ), 0, BYTES_TO_READ, 0);
    const bytes = buffer.subarray(0, bytesRead);
    if (bytes.includes(0)) return undefined;
    // As a stream, because the last letter may be cut in two.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes, {
      stream: bytesRead === BYTES_TO_READ,
    });
    return text.length > MAX_LENGTH ? `${startOf(text, MAX_LENGTH)}\n...(truncated)` : text;
  } catch (error) {
    if (error instanceof TypeError) return undefined; // no UTF-8
    throw error;
  } finally {
    await file.close();
  }
}
