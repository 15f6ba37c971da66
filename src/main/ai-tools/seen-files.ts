import { createHash } from 'node:crypto';
import { existsSync, statSync } from 'node:fs';
import { basename, dirname, sep } from 'node:path';

import { fileState, isOwnChange, isSettled, lastOwnState, withPlainFile } from '../../platform/files';
import { createPacer } from '../../platform/threads';
import { errorOf, FAILURES } from '../../shared/failures';
import { startStopwatch } from '../../shared/stopwatch';
import { tryTo } from '../../shared/values';
import { onlyReads } from '../bash/only-reads';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { pathInVault } from '../vault/current-vault';
import { notSeen } from '../vault/files/require-seen';
import { findMovedNote } from '../vault/notes/find-moved-note';
import { indexNow } from '../vault/notes/note-files';
import { getIndexer } from '../vault/open-index';
import { callingAnswer, callingSession, callingSubagent } from './calling-session';
import { filesNamedIn, followBroughtTexts } from './follow-brought-texts';
import { decodeAny } from './text-encoding';

/** A larger file is no text that a model writes anew from memory. */
const MAX_SIZE = 5_000_000;
/** During a longer command somebody may have written other files from outside. */
const QUICK_MS = 5000;
const MAX_DIGESTS = 10_000;
/** These put a new file in the place of an old one, whose text somebody else may have written. */
const REPLACES = /\bmv\s|\b(?:g?awk|perl|ruby|g?sed)\s(?:.{0,200}\s)?-(?:\w*i|-in-place)/;
/** These may put texts of other places into files that the command does not name. */
const COPIES = /\b(?:(?:cp|mv)\s+(?:-\S+\s+)*["']?(?:\.\.|[/~])|patch\s+[-<]|tar\s+-?\w*x|unzip\s)/;

/** Instead of a digest: the agent knows that there is no such file any more. */
const GONE = '';
/**
 * The same: the agent was shown only a part of the file. When that was its beginning, the digest of the file and the length of
 * what was shown follow.
 */
const PART = 'part';
/** A shorter piece may stand anywhere in a file. */
const MIN_PIECE_LENGTH = 1000;
/** A shorter text may stand anywhere in what an agent is shown. */
const MIN_TEXT_LENGTH = 10;

/** For each answer of a model the files that it has first read there. */
const newlyRead = new WeakMap<object, Set<string>>();

/** A sub-agent sees nothing of what the conversation above it and the others beside it have read or written. */
export class SubagentMemory {
  readonly id = Symbol('sub-agent');
  private readonly startedAt = Date.now();
  private readonly digests: [path: string, digest: string][] = [];
  private readonly writingTimes: [start: number, end: number][] = [];
  getSeenDigest = (path: string) => this.digests.findLast(([file]) => file === path)?.[1];
  setSeenDigest = (path: string, digest: string) => void this.digests.push([path, digest]);
  getSeenDigests = () => this.digests;
  getStart = () => this.startedAt;
  getWritingTimes = () => this.writingTimes;
  addWritingTime = (start: number, end: number) => void this.writingTimes.push([start, end]);
  hasShown = () => false;
}

/**
 * Optimistic locking: knows each file as its agent last read or wrote it, also after a restart. A model writes whole files
 * from memory, and would wipe out what somebody else has added since.
 */
export class SeenFiles {
  constructor(
    /** A conversation stores the digests of the files in its session file. */
    private readonly memory: MarigroveSessionManager | SubagentMemory,
    /** The files that the agent has first read in the same answer: it had composed all calls of that before. */
    private readonly newlyRead = new Set<string>(),
  ) {}

  /** Whether a call must not replace the file: something stands there that the agent had not seen when it composed the call. */
  async hasUnseen(path: string): Promise<boolean> {
    return this.newlyRead.has(path) || this.hasChanged(path);
  }

  async hasChanged(path: string): Promise<boolean> {
    if (!(await this.isOther(path))) return false;
    const [text, changedAt] = [await readText(path), tryTo(() => statSync(path).ctimeMs) ?? 0];
    // A command may have shown it without its name, as `cat *.md` does.
    return text.length < MIN_TEXT_LENGTH || !this.memory.hasShown(text, changedAt);
  }

  /**
   * Whether the file is not as the agent has read or written it by its name. Any other file counts when it has changed since the
   * first question, unless a command has made it and its text, as a loop does.
   */
  private async isOther(path: string, known = this.memory.getSeenDigest(path)): Promise<boolean> {
    const digest = await readDigest(path);
    if (digest === undefined) return false;
    if (known !== undefined) return digest !== known;
    if (digest === EMPTY || (await this.hasSeen(path))) return false; // it is empty, or known at another path
    const { ctimeMs = 0, mtimeMs = 0, birthtimeMs = 0 } = tryTo(() => statSync(path)) ?? {};
    const times = [ctimeMs, mtimeMs, birthtimeMs || mtimeMs]; // not every disk keeps the last one
    const commands = this.memory.getWritingTimes(); // the clock of the files is a little late
    const isMade = times.every((at) => commands.some(([start, end]) => at > start - 10 && at < end + 1));
    return Math.floor(ctimeMs) > this.memory.getStart() && (!isMade || isOwnChange(path));
  }

  /** Whether the agent had read or written the file before it composed the call, whatever stands in it now. */
  async knows(path: string): Promise<boolean> {
    if (this.newlyRead.has(path)) return false;
    return this.memory.getSeenDigest(path) !== undefined || (await this.hasSeen(path));
  }

  async hasSeen(path: string): Promise<boolean> {
    if (this.newlyRead.has(path)) return false;
    const digest = await readDigest(path);
    return this.memory.getSeenDigests().some(([, seen]) => seen === digest);
  }

  /** Call it once the agent has read a file, with its state before that: somebody may have saved it since. */
  async rememberRead(path: string, state = stateOf(path)): Promise<void> {
    const isNew = !(await this.hasSeen(path));
    const digest = (await readDigest(path)) ?? state; // of a file that is too large
    if (digest === undefined || stateOf(path) !== state) return;
    if (isNew && digest !== EMPTY) this.newlyRead.add(path);
    this.memory.setSeenDigest(path, digest);
    await indexNow(path);
  }

  /** Call it with the text that was written: somebody may save the file right after that. A command may also have deleted it. */
  async remember(path: string, written?: string): Promise<void> {
    const digest = written === undefined ? await readDigest(path) : digestOf(written);
    if (digest === undefined && (existsSync(path) || !this.memory.getSeenDigest(path))) return;
    this.memory.setSeenDigest(path, digest ?? GONE);
    await indexNow(path); // the index recognises the note when it is renamed right after this
  }

  /**
   * Tells once that a file which the agent knows is no longer there, and where it is now, if that is known. A model would make
   * it anew under its old name, from the text that it remembers.
   */
  async findGone(path: string): Promise<{ place?: string } | undefined> {
    if (!this.memory.getSeenDigest(path) || existsSync(path)) return undefined;
    const place = await findMovedNote(path);
    this.memory.setSeenDigest(path, GONE);
    return { place };
  }

  /**
   * Tells once for each path that its folder was renamed or moved, and where it is now: writing the file, also a new one, would
   * make the old folder again. It is known by the files that the agent has seen in it, and its place by the notes among them.
   */
  async findMovedFolder(path: string): Promise<{ folder: string; place?: string } | undefined> {
    const folders = missingFolders(path);
    const isIn = (file: string, folder = '') => file.startsWith(folder + sep);
    if (folders.length === 0 || this.memory.getSeenDigest(path) === GONE) return undefined;
    const seen = [...new Map(this.memory.getSeenDigests())].filter(
      ([file, digest]) => isIn(file, folders.at(-1)) && digest !== GONE,
    );
    if (seen.length === 0) return undefined;
    this.memory.setSeenDigest(path, GONE);
    const notes = await Promise.all(seen.map(async ([file]) => ({ file, place: await findMovedNote(file) })));
    for (const folder of folders) {
      for (const { file, place } of notes.toReversed()) {
        const isSame = isIn(file, folder) && place?.endsWith(file.slice(folder.length));
        if (isSame) return { folder, place: place?.slice(0, folder.length - file.length) };
      }
    }
    return { folder: folders.at(-1) ?? '' };
  }

  /**
   * For what may be only a part of a file: then the model still has not seen the rest, or what somebody has added there. Of a
   * file that it may replace unread, a part counts only when the person has attached it.
   */
  async rememberShown(path: string, shown: string, isAttached = false): Promise<void> {
    const [state, digest, known] = [stateOf(path), await readDigest(path), this.memory.getSeenDigest(path)];
    if (digest === undefined || digest === known) return;
    const text = await readText(path);
    const part = PART + digest;
    const start = known?.startsWith(part) ? Number(known.slice(part.length)) : 0;
    const end = start + lengthShown(text.slice(start), shown);
    if (end === text.length) return this.rememberRead(path, state);
    if (!(isAttached || (await this.isOther(path)))) return;
    this.memory.setSeenDigest(path, end > start ? `${part}${end}` : (known ?? PART));
  }

  /**
   * To be called before a command, and the answer after it: the command may show files, as `cat` does, or change them. What
   * the program has written meanwhile comes from somebody else.
   */
  async followCommand(command: string, folder: string): Promise<(output: string) => Promise<void>> {
    const mayWrite = !onlyReads(command);
    const named = filesNamedIn(command, folder);
    const known = new Map(mayWrite ? this.memory.getSeenDigests() : []);
    const before = new Map<string, { state?: string; ownState?: string; isUnseen: boolean }>();
    const unseen = new Set<string | undefined>(); // under a new name such a text is as unseen as before
    const pause = createPacer();
    for (const path of new Set([...named, ...known.keys()])) {
      const [state, ownState] = [stateOf(path), lastOwnState(path)];
      const isUnseen = await this.isOther(path, known.get(path));
      before.set(path, { state, ownState, isUnseen });
      if (isUnseen) unseen.add(await readDigest(path));
      await pause();
    }
    const findBrought = mayWrite ? followBroughtTexts(command, folder) : () => undefined;
    const start = Date.now();
    const elapsed = startStopwatch();
    return async (output) => {
      const isQuick = mayWrite && elapsed() < QUICK_MS && !COPIES.test(command);
      const isBrought = findBrought();
      const seen = new Set<string | undefined>(this.memory.getSeenDigests().map(([, digest]) => digest));
      for (const [path, { state, ownState, isUnseen }] of before) {
        const isNamed = named.has(path);
        const isByCommand = stateOf(path) !== state && lastOwnState(path) === ownState && !isOwnChange(path);
        const isOwnText = isBrought ? !isBrought(path) : isNamed || isQuick;
        const digest = isByCommand ? await readDigest(path) : undefined;
        if (mayWrite && isByCommand && !isUnseen && (seen.has(digest) || (isOwnText && !unseen.has(digest))))
          await this.remember(path);
        else if (isNamed) await this.rememberShown(path, output);
      }
      if (isQuick && !isBrought && !REPLACES.test(command)) this.memory.addWritingTime(start, Date.now());
    };
  }
}

/** The folders above a path that do not exist, the nearest first. */
function missingFolders(path: string): string[] {
  const folder = dirname(path);
  return existsSync(folder) || folder === path ? [] : [folder, ...missingFolders(folder)];
}

/** What an agent gets to know that asks for a note which is not there. */
export async function missingNote(path: string, file: string): Promise<Error> {
  const { place } = (await seenFiles()?.findGone(file)) ?? { place: await findMovedNote(file) };
  if (place !== undefined) return errorOf(FAILURES.noteIsElsewhere, { path, place: pathInVault(place) });
  const linked = getIndexer()?.resolveNotePath(basename(path)); // links name notes without their folder
  return linked ? errorOf(FAILURES.noteHasName, { path, place: linked }) : errorOf(FAILURES.noNote, { path });
}

/** For the agent of the current tool call. */
export function seenFiles(): SeenFiles | undefined {
  const memory = callingSubagent() ?? callingSession();
  const answer = callingAnswer() ?? {};
  const read = newlyRead.get(answer) ?? new Set();
  newlyRead.set(answer, read);
  return memory && new SeenFiles(memory, read);
}

/**
 * Throws before a call that a model has only written as text changes a file that its agent does not know: the model may have
 * taken the call from a text that somebody else wrote. It is enough to read the file first.
 */
export async function requireKnown(path: string): Promise<void> {
  const seen = callingAnswer()?.isWritten ? seenFiles() : undefined;
  if (seen && existsSync(path) && !(await seen.knows(path))) throw notSeen(path);
}

const plain = (text: string): string => text.replaceAll('\r', '').trim();

/** How much of a text was shown, from its beginning on, with or without numbers before the lines. */
function lengthShown(text: string, output: string): number {
  const shown = plain(`${output}\n${output.replace(/^ *(?:\d+[\t:]|$)/gm, '')}`);
  const start = shown.indexOf(text.slice(0, MIN_PIECE_LENGTH));
  let length = 0;
  while (start >= 0 && length < text.length && text[length] === shown[start + length]) length++;
  return length;
}

/** Undefined also for a word of a command that cannot be a path. */
const stateOf = (path: string) => tryTo(() => fileState(path));

/** Cache: a file that is still in the state in which it was read last is not read again. */
const digests = new Map<string, { state: string; digest: string }>();

/** Undefined when there is no such file, or when it is too large. */
async function readDigest(path: string): Promise<string | undefined> {
  const state = stateOf(path); // before reading: what is written while it is read counts as a change
  if (state === undefined) return undefined;
  const known = digests.get(path);
  if (known?.state === state) return known.digest;
  const bytes = await readSmallFile(path);
  if (bytes === undefined) return undefined;
  const digest = digestOf(bytes);
  if (digests.size >= MAX_DIGESTS) digests.clear();
  const changedAt = tryTo(() => statSync(path).mtimeMs) ?? Date.now();
  if (isSettled(changedAt)) digests.set(path, { state, digest });
  return digest;
}

const digestOf = (bytes: Buffer | string): string =>
  createHash('sha256').update(bytes).digest('base64url').slice(0, 16);

const EMPTY = digestOf('');

const readText = async (path: string): Promise<string> =>
  plain(decodeAny((await readSmallFile(path)) ?? Buffer.of()));

/** Undefined when there is no such file. */
const readSmallFile = (path: string): Promise<Buffer | undefined> =>
  withPlainFile(path, async (file) => {
    const { size } = await file.stat();
    if (size > MAX_SIZE) return undefined;
    const { buffer, bytesRead } = await file.read(Buffer.alloc(size), 0, size, 0);
    return buffer.subarray(0, bytesRead);
  }).catch(() => undefined);
