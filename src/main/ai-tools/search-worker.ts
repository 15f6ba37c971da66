import { closeSync, fstatSync, openSync, readSync, statSync } from 'node:fs';

import { answerRequests } from '../../platform/threads';
import { endOf, shorten } from '../../shared/cut-text';
import { withoutAccents, withoutMarkup } from '../../shared/match-words';
import { tryTo } from '../../shared/values';
import { writtenAt } from '../vault/notes/written-at';
import { listEntries, matchesEntry } from './list-entries';
import { collectVaultFiles, walkVaultFiles } from './search-walk';
import { BINARY_CHECK_BYTES, decodeAny, isText, MAX_UTF_16_BYTES, utf16Of } from './text-encoding';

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
  /** Files that match but for upper and lower case. */
  otherCase: string[];
}

/** Of the files that `findLines` has searched, the newest ones whose name matches the pattern. */
export interface NamedFiles {
  paths: string[];
  total: number;
  /** How many files have been searched. */
  searched: number;
  /** How many were not, because they hold no plain text, and one of each kind. */
  unread: { total: number; examples: string[] };
}

export interface TextSearch {
  pattern: RegExp;
  /** Whether case, accents, marks and Markdown may differ. */
  isLoose?: boolean;
  glob?: RegExp;
  limit: number;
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
/** What people read like a text, though only other programs can. */
const DOCUMENT = /\.(?:pdf|doc[xm]?|xls[xm]?|ppt[xm]?|od[tsp]|epub|pages|numbers)$/i;
/** Reading a file stops at a longer line, because such a file is binary or generated, not text for people. */
const MAX_LINE_SIZE = 64 * READ_SIZE;
/**
 * Of a longer line only the surroundings of the match are told: of a long answer a model may see only the beginning and the
 * end, and some hundred lines with an embedded image each would not fit into memory.
 */
const MAX_LINE_CHARS = 5000;

/** The batches that are still to be handed out. */
let batches: Iterator<string, undefined>;
/** The listed files whose own name matches the pattern. */
let named: string[] = [];
let searched = 0;
let unread: string[] = [];

const tasks = {
  findFiles({ root, prefix, ...place }: SearchPlace, glob: RegExp, limit: number): FoundFiles {
    const { isWanted, otherCase } = filterFor(glob, (one, path) => matches(one, prefix, path));
    const files = newestFirst(collectVaultFiles(root, isWanted, place));
    return {
      paths: files.slice(0, limit).map(({ relativePath }) => prefix + relativePath),
      total: files.length,
      otherCase,
    };
  },

  listEntries(place: SearchPlace, glob: RegExp | undefined, isRecursive: boolean, limit: number) {
    const { isWanted, otherCase } = filterFor(glob, (one, path) => matchesEntry(one, place.prefix, path));
    return { ...listEntries(place, { isRecursive, limit, isWanted }), otherCase };
  },

  /**
   * Begins to list the files for `findLines`; `nextFiles` then returns one batch after another. In the order of the file
   * system, which needs no look at each file, or the newest first.
   */
  listFiles(
    { root, prefix, fileName, included }: SearchPlace,
    { pattern, isLoose, glob, isNewestFirst }: TextSearch & { isNewestFirst: boolean },
  ): void {
    const isWanted = (path: string) => !glob || matches(glob, prefix, path);
    const inName = inAnyCase(pattern);
    const findInName = isLoose ? looseFinder(pattern) : (name: string) => inName.test(name);
    const isListed = (path: string) => {
      const isDocument = DOCUMENT.test(path) || (fileName !== undefined && !isTextFile(`${root}/${path}`));
      // Who looks for something in "**/*.md" may not know that it stands in a PDF.
      if (isDocument && (isWanted(path) || isWanted(path.replace(DOCUMENT, '.md')))) unread.push(path);
      if (!isWanted(path)) return false;
      if (!isDocument) searched++;
      if (findInName(titleOf(path))) named.push(path);
      return true;
    };
    named = [];
    unread = [];
    searched = 0;
    const files = fileName ? [fileName] : walkVaultFiles(root, included);
    batches = isNewestFirst
      ? batchesOf(byTime([...files].filter(isListed), root))
      : batchesOf(files, isListed);
  },
  nextFiles: (): string | undefined => batches.next().value,

  namedFiles({ root, prefix }: SearchPlace, limit: number): NamedFiles {
    const paths = byTime(named, root);
    const kindOf = (path: string) => path.slice(path.lastIndexOf('.')).toLowerCase();
    const examples = [...new Map(unread.map((path) => [kindOf(path), prefix + path])).values()];
    return {
      paths: paths.slice(0, limit).map((path) => prefix + path),
      total: paths.length,
      searched,
      unread: { total: unread.length, examples },
    };
  },

  newestFirst({ root, prefix }: SearchPlace, files: string[]): string[] {
    const paths = files.map((file) => file.slice(prefix.length));
    return byTime(paths, root).map((path) => prefix + path);
  },

  findLines({ root, prefix }: SearchPlace, batch: string, wanted: TextSearch): FoundLine[] {
    const { pattern, isLoose, limit } = wanted;
    const find = isLoose ? looseFinder(pattern) : (line: string) => pattern.exec(line);
    const found: FoundLine[] = [];
    for (const path of batch.split(BATCH_SEPARATOR)) {
      let number = 0;
      for (const text of readInChunks(`${root}/${path}`)) {
        for (const rawLine of text.split('\n')) {
          const line = rawLine.endsWith('\r') ? rawLine.slice(0, -1) : rawLine; // or "$" would not match
          number++;
          const match = find(line);
          if (!match) continue;
          found.push({ file: prefix + path, line: number, content: cutAround(line, match.index) });
          if (found.length >= limit) return found;
        }
      }
    }
    return found;
  },
};

export type SearchTasks = typeof tasks;

const inAnyCase = ({ source, flags }: RegExp): RegExp => new RegExp(source, `${flags.replace('i', '')}i`);

function looseFinder(pattern: RegExp): (text: string) => RegExpExecArray | null | undefined {
  const asWritten = inAnyCase(pattern);
  const plain = tryTo(() => new RegExp(withoutAccents(asWritten.source), asWritten.flags)); // "[z-é]" becomes invalid
  return (text) => asWritten.exec(text) ?? plain?.exec(withoutMarkup(text));
}

function cutAround(line: string, index: number): string {
  if (line.length <= MAX_LINE_CHARS) return line;
  const start = Math.max(Math.min(index - MAX_LINE_CHARS / 2, line.length - MAX_LINE_CHARS), 0);
  return (start > 0 ? '…' : '') + shorten(endOf(line, line.length - start), MAX_LINE_CHARS, '…');
}

/** Models write a glob relative to the vault root, or to the folder that they search. */
const matches = (glob: RegExp, prefix: string, path: string): boolean =>
  glob.test(path.normalize()) || (prefix !== '' && glob.test((prefix + path).normalize()));

/** Most cameras write "IMG_1.JPG", and globs heed upper and lower case. */
function filterFor(glob: RegExp | undefined, isMatch: (glob: RegExp, path: string) => boolean) {
  const otherCase: string[] = [];
  const anyCase = glob && inAnyCase(glob);
  const isWanted = (path: string): boolean => {
    if (!glob || !anyCase || isMatch(glob, path)) return true;
    if (isMatch(anyCase, path)) otherCase.push(path);
    return false;
  };
  return { isWanted, otherCase };
}

/** The newest first, without those that have just been deleted. */
function byTime(paths: string[], root: string): string[] {
  const files = paths.flatMap((path) => {
    const status = statSync(`${root}/${path}`, { throwIfNoEntry: false });
    return status ? { path, mtimeMs: writtenAt(path, status.mtimeMs) } : [];
  });
  return newestFirst(files).map(({ path }) => path);
}

const newestFirst = <File extends { mtimeMs: number }>(files: File[]): File[] =>
  files.toSorted((a, b) => b.mtimeMs - a.mtimeMs);

/** The name of a file as people see it. macOS writes "ü" as two characters. */
const titleOf = (path: string): string =>
  path.slice(path.lastIndexOf('/') + 1, path.endsWith('.md') ? -'.md'.length : undefined).normalize();

function* batchesOf(
  files: Iterable<string>,
  isWanted: (path: string) => boolean = () => true,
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
      const utf16 = isFirst && utf16Of(buffer.subarray(0, end));
      if (utf16) {
        yield new TextDecoder(utf16).decode(readStart(path, MAX_UTF_16_BYTES));
        return;
      }
      if (isFirst && !isText(buffer.subarray(0, end))) return;
      if (end < buffer.length) {
        yield decodeAny(buffer.subarray(0, end));
        return;
      }
      const lineEnd = buffer.lastIndexOf('\n');
      if (lineEnd >= 0) {
        yield decodeAny(buffer.subarray(0, lineEnd));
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

function readStart(path: string, maxBytes: number): Buffer {
  const file = openSync(path, 'r');
  try {
    const buffer = Buffer.alloc(Math.min(fstatSync(file).size, maxBytes));
    return buffer.subarray(0, readSync(file, buffer, 0, buffer.length, 0));
  } finally {
    closeSync(file);
  }
}

function isTextFile(path: string): boolean {
  const beginning = tryTo(() => readStart(path, BINARY_CHECK_BYTES)) ?? Buffer.alloc(0);
  return utf16Of(beginning) !== undefined || isText(beginning);
}

answerRequests(tasks);
