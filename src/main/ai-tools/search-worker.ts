import { closeSync, openSync, readSync } from 'node:fs';

import { answerRequests } from '../../platform/threads';
import { collectVaultFiles, walkVaultFiles } from './search-walk';

/** The folder to search, and the prefix that makes the paths found there relative to the vault root. */
export interface SearchPlace {
  root: string;
  prefix: string;
  /** Limits the search to this file in the folder. */
  fileName?: string;
  /** Folders to search although their kind is skipped. */
  included?: string[];
}

export interface FoundFiles {
  /** The newest first. */
  paths: string[];
  total: number;
}

export interface FoundLine {
  file: string;
  line: number;
  content: string;
}

/** Files per message to a worker thread: enough of them that the cost of messages does not matter. */
const BATCH_SIZE = 256;
/** Separates the paths of a batch, which is sent as one string: `postMessage` copies it much faster than an array. */
const BATCH_SEPARATOR = '\0';

const READ_SIZE = 1024 * 1024;
/** A file with a NUL in its first bytes is binary, such as a picture, in which expressions would find noise. */
const BINARY_CHECK_BYTES = 8000;
/** Reading a file stops at a longer line, because such a file is binary or generated, not text for people. */
const MAX_LINE_SIZE = 64 * READ_SIZE;
/** Truncates the lines found: some hundred of them with an embedded image each would not fit into memory. */
const MAX_LINE_CHARS = 100_000;

/** The batches that are still to be handed out. */
let batches: Iterator<string, undefined>;

const tasks = {
  findFiles({ root, prefix, ...place }: SearchPlace, glob: RegExp, limit: number): FoundFiles {
    const files = collectVaultFiles(root, (path) => matches(glob, prefix, path), place);
    files.sort((a, b) => b.mtimeMs - a.mtimeMs);
    return {
      paths: files.slice(0, limit).map(({ relativePath }) => prefix + relativePath),
      total: files.length,
    };
  },

  /** Begins to list the files for `findLines`; `nextFiles` then returns one batch after another. */
  listFiles({ root, prefix, fileName, included }: SearchPlace, glob?: RegExp): void {
    const files = fileName ? [fileName] : walkVaultFiles(root, included);
    batches = batchesOf(files, (path) => !glob || matches(glob, prefix, path));
  },
  nextFiles: (): string | undefined => batches.next().value,

  findLines({ root, prefix }: SearchPlace, batch: string, pattern: RegExp, limit: number): FoundLine[] {
    const found: FoundLine[] = [];
    for (const path of batch.split(BATCH_SEPARATOR)) {
      let number = 0;
      for (const text of readInChunks(`${root}/${path}`)) {
        for (const rawLine of text.split('\n')) {
          const line = rawLine.endsWith('\r') ? rawLine.slice(0, -1) : rawLine; // or "$" would not match
          number++;
          if (!pattern.test(line)) continue;
          found.push({ file: prefix + path, line: number, content: line.slice(0, MAX_LINE_CHARS) });
          if (found.length >= limit) return found;
        }
      }
    }
    return found;
  },
};

export type SearchTasks = typeof tasks;

/** Models write a glob relative to the vault root, or to the folder that they search. */
const matches = (glob: RegExp, prefix: string, path: string): boolean =>
  glob.test(path) || (prefix !== '' && glob.test(prefix + path));

function* batchesOf(
  files: Iterable<string>,
  isWanted: (path: string) => boolean,
): Generator<string, undefined> {
  let batch: string[] = [];
  for (const path of files) {
    if (!isWanted(path)) continue;
    batch.push(path);
    if (batch.length < BATCH_SIZE) continue;
    yield batch.join(BATCH_SEPARATOR);
    batch = [];
  }
  if (batch.length > 0) yield batch.join(BATCH_SEPARATOR);
}

const reusedBuffer = Buffer.allocUnsafe(READ_SIZE);

/**
 * Reads a file in chunks that end at a line break, so that a video among the notes takes no more memory than a note.
 * Most files need a single read. An error ends the file early.
 */
function* readInChunks(path: string): Generator<string> {
  let file: number | undefined;
  try {
    file = openSync(path, 'r');
    let buffer = reusedBuffer;
    let unfinished = 0; // bytes of the incomplete line at the end of the last chunk
    for (let isFirst = true; ; isFirst = false) {
      const end = unfinished + readSync(file, buffer, unfinished, buffer.length - unfinished, null);
      if (isFirst && buffer.subarray(0, Math.min(end, BINARY_CHECK_BYTES)).includes(0)) return;
      if (end < buffer.length) {
        yield buffer.toString('utf8', 0, end);
        return;
      }
      const lineEnd = buffer.lastIndexOf('\n');
      if (lineEnd >= 0) {
        yield buffer.toString('utf8', 0, lineEnd);
        buffer.copyWithin(0, lineEnd + 1);
        unfinished = end - lineEnd - 1;
      } else {
        if (buffer.length >= MAX_LINE_SIZE) return;
        buffer = Buffer.concat([buffer], buffer.length * 2);
        unfinished = end;
      }
    }
  } catch {
    return;
  } finally {
    if (file !== undefined) closeSync(file);
  }
}

answerRequests(tasks);
