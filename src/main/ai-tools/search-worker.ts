import { closeSync, openSync, readSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';

import { collectVaultFiles, walkVaultFiles } from './search-walk';

/** Where a search looks. The prefix is what people see before the paths found there. */
export interface SearchPlace {
  root: string;
  prefix: string;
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

/** Files for one thread to read at a time: enough of them that handing them over costs nothing. */
const BATCH_SIZE = 256;
/** Stands between paths that travel as one text, which crosses threads much faster than a list. */
const BETWEEN_PATHS = '\0';

const READ_SIZE = 1024 * 1024;
/** Nothing with a longer line was written to be read. */
const MAX_LINE_SIZE = 64 * READ_SIZE;
/** What is shown of a line: some hundred lines that are whole drawings would not fit into memory. */
const MAX_LINE_CHARS = 100_000;

const jobs = {
  findFiles({ root, prefix }: SearchPlace, glob: RegExp, limit: number): FoundFiles {
    const files = collectVaultFiles(root, (path) => glob.test(prefix + path));
    files.sort((a, b) => b.mtimeMs - a.mtimeMs);
    return {
      paths: files.slice(0, limit).map(({ relativePath }) => prefix + relativePath),
      total: files.length,
    };
  },

  /** Answers with many batches of files for `findLines`, and with null after the last. */
  listFiles({ root, prefix }: SearchPlace, glob?: RegExp): string | null {
    let batch: string[] = [];
    for (const path of walkVaultFiles(root)) {
      if (glob && !glob.test(prefix + path)) continue;
      batch.push(path);
      if (batch.length < BATCH_SIZE) continue;
      parentPort?.postMessage(batch.join(BETWEEN_PATHS));
      batch = [];
    }
    if (batch.length > 0) parentPort?.postMessage(batch.join(BETWEEN_PATHS));
    return null;
  },

  findLines({ root, prefix }: SearchPlace, batch: string, pattern: RegExp, limit: number): FoundLine[] {
    const found: FoundLine[] = [];
    for (const path of batch.split(BETWEEN_PATHS)) {
      let number = 0;
      for (const text of readInPieces(`${root}/${path}`)) {
        for (const line of text.split('\n')) {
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

export type SearchJobs = typeof jobs;

const kept = Buffer.allocUnsafe(READ_SIZE);

/**
 * A file's text, cut between lines, so that a film among the notes costs no more memory than a note. One open, one read
 * and one close for most files. What cannot be read ends early.
 */
function* readInPieces(path: string): Generator<string> {
  let file: number | undefined;
  try {
    file = openSync(path, 'r');
    let buffer = kept;
    let unfinished = 0; // bytes of the line that the last piece ended in
    for (;;) {
      const end = unfinished + readSync(file, buffer, unfinished, buffer.length - unfinished, null);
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

parentPort?.on('message', ({ job, args }: { job: keyof SearchJobs; args: never[] }) => {
  const work: (...args: never[]) => unknown = jobs[job];
  parentPort?.postMessage(work(...args));
});
