import { open, stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';

import { startOf } from '../../../shared/cut-text';
import { lengthWithin, maxTokensOf } from '../../model/token-cost';
import { shareOut } from '../../tool-results/limit-tool-result';
import { pathForTools, safeJoinVault } from '../../vault/files/vault-path';
import { findMovedNote } from '../../vault/notes/find-moved-note';

const MAX_LENGTH = 10_000;
/**
 * Read limit, so that a huge file, such as a video, is not loaded completely. A character has at most four bytes in
 * UTF-8.
 */
const BYTES_TO_READ = 4 * MAX_LENGTH;

interface Attached {
  title: string;
  path: string;
  /** Tells the model where it is. */
  place: string;
  /** Its beginning; absent for what is no text of the vault. */
  text?: string;
  hasMore?: boolean;
}

interface ReferencedDoc {
  title: string;
  content: string;
  /** Of a text that is shown whole. */
  whole?: { path: string; text: string };
}

/** Reads the attached files, which share `maxTokens`. Missing or unreadable ones are left out. */
export async function readReferencedDocs(
  vaultPath: string,
  paths: readonly string[],
  maxTokens = Infinity,
): Promise<ReferencedDoc[]> {
  const docs = await Promise.all(paths.map((path) => readReference(vaultPath, path).catch(() => undefined)));
  const found = docs.filter((doc) => doc !== undefined);
  const longest = shareOut(
    maxTokens,
    found.map(({ place, text = '' }) => maxTokensOf(place + text)),
  );
  return found.map(({ title, path, place, text, hasMore }) => {
    if (text === undefined) return { title, content: place };
    const shown = startWithin(text, longest, hasMore);
    return { title, content: `${place}\n\n${shown}`, ...(shown === text && { whole: { path, text } }) };
  });
}

/** The beginning of a text that is too long for the context of a model, and how to read on. */
export function startWithin(text: string, maxTokens: number, hasMore = false): string {
  const start = startOf(text, lengthWithin(text, maxTokens));
  if (start.length === text.length && !hasMore) return text;
  const lines = start.split('\n');
  const next = `firstLine ${lines.length}, firstCharacter ${(lines.at(-1)?.length ?? 0) + 1}`;
  return `${start}\n...(truncated)\n(Read on with \`read_note_content\`: ${next}.)`;
}

/**
 * Only text files inside the vault are included with their content, below the path, because two notes may have one name; of
 * all others the model gets the path alone.
 */
async function readReference(vaultPath: string, path: string): Promise<Attached> {
  const chosen = resolve(vaultPath, path);
  const fullPath = (await findMovedNote(chosen)) ?? chosen; // it may have been renamed before the question was sent
  const isReadable = (await stat(fullPath)).isFile() && safeJoinVault(vaultPath, fullPath) !== undefined;
  const text = isReadable ? await readText(fullPath) : undefined;
  const title = basename(fullPath).replace(/\.md$/, '');
  if (text === undefined) return { title, path: fullPath, place: describeLocation(fullPath) };
  const start = startOf(text, MAX_LENGTH);
  return {
    title,
    path: fullPath,
    place: `Path: ${pathForTools(vaultPath, fullPath)}`,
    text: start,
    hasMore: start.length < text.length,
  };
}

const describeLocation = (fullPath: string) =>
  `Path: ${fullPath}\n(Its content is not included here. Open it with your tools when you need it. Photos and scans you only see when they are attached as PNG or JPEG.)`;

/** The beginning of a text file; undefined for a binary file. */
async function readText(path: string): Promise<string | undefined> {
  const file = await open(path);
  try {
    const { bytesRead, buffer } = await file.read(Buffer.alloc(BYTES_TO_READ), 0, BYTES_TO_READ, 0);
    const bytes = buffer.subarray(0, bytesRead);
    if (bytes.includes(0) || bytes.indexOf('%PDF-') === 0) return undefined;
    // In stream mode, because the last character may be incomplete.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: bytesRead === BYTES_TO_READ });
  } catch (error) {
    if (error instanceof TypeError) return undefined; // not UTF-8
    throw error;
  } finally {
    await file.close();
  }
}
