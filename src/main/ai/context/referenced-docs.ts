import { open, stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';

import { startOf } from '../../../shared/cut-text';
import { lengthWithin, maxTokensOf } from '../../model/token-cost';
import { shareOut } from '../../tool-results/limit-tool-result';
import { pathForTools, safeJoinVault } from '../../vault/files/vault-path';

const MAX_LENGTH = 10_000;
/**
 * Read limit, so that a huge file, such as a video, is not loaded completely. A character has at most four bytes in
 * UTF-8.
 */
const BYTES_TO_READ = 4 * MAX_LENGTH;

/** Reads the attached files, which share `maxTokens`. Missing or unreadable ones are left out. */
export async function readReferencedDocs(
  vaultPath: string,
  paths: readonly string[],
  maxTokens = Infinity,
): Promise<{ title: string; content: string }[]> {
  const docs = await Promise.all(paths.map((path) => readReference(vaultPath, path).catch(() => undefined)));
  const found = docs.filter((doc) => doc !== undefined);
  const longest = shareOut(
    maxTokens,
    found.map(({ content }) => maxTokensOf(content)),
  );
  return found.map(({ title, content }) => ({ title, content: startWithin(content, longest) }));
}

/** The beginning of a text that is too long for the context of a model. */
export function startWithin(text: string, maxTokens: number): string {
  const length = lengthWithin(text, maxTokens);
  return length < text.length ? `${startOf(text, length)}${CUT}` : text;
}

const CUT = '\n...(truncated)';

/**
 * Only text files inside the vault are included with their content, below the path, because two notes may have one name; of
 * all others the model gets the path alone.
 */
async function readReference(vaultPath: string, path: string): Promise<{ title: string; content: string }> {
  const fullPath = resolve(vaultPath, path);
  const isReadable = (await stat(fullPath)).isFile() && safeJoinVault(vaultPath, path) !== undefined;
  const text = isReadable ? await readText(fullPath) : undefined;
  const title = basename(fullPath).replace(/\.md$/, '');
  if (text === undefined) return { title, content: describeLocation(fullPath) };
  return { title, content: `Path: ${pathForTools(vaultPath, path)}\n\n${text}` };
}

const describeLocation = (fullPath: string) =>
  `Path: ${fullPath}\n(Its content is not included here. Open it with your tools when you need it.)`;

/** The beginning of a text file; undefined for a binary file. */
async function readText(path: string): Promise<string | undefined> {
  const file = await open(path);
  try {
    const { bytesRead, buffer } = await file.read(Buffer.alloc(BYTES_TO_READ), 0, BYTES_TO_READ, 0);
    const bytes = buffer.subarray(0, bytesRead);
    if (bytes.includes(0)) return undefined;
    // In stream mode, because the last character may be incomplete.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes, {
      stream: bytesRead === BYTES_TO_READ,
    });
    return text.length > MAX_LENGTH ? `${startOf(text, MAX_LENGTH)}${CUT}` : text;
  } catch (error) {
    if (error instanceof TypeError) return undefined; // not UTF-8
    throw error;
  } finally {
    await file.close();
  }
}
