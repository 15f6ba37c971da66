import { randomUUID } from 'node:crypto';
import {
  constants,
  copyFileSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs';
import { basename, dirname } from 'node:path';

import { fileState, lastOwnState, writeFileAtomicSync } from '../../platform/files';
import { ageOf } from '../../shared/stopwatch';
import { parseRecord, textOr, tryTo } from '../../shared/values';
import type { LostText } from '../vault/files/back-up';
import { keepReplacedText } from '../vault/files/skill-versions';
import { fullPathOf, kindOf, OWN_FOLDER } from './guarded-files';
import { joinConversation } from './join-conversation';
import { linkedFile, type ReadFile, readFile, timesIn } from './read-files';

/** What a file held, with the name that the snapshot has for it. */
export interface FormerContent extends LostText {
  hash: string;
}

/** A file that was changed or deleted while a command ran. */
export interface Taken extends FormerContent {
  /** When it was written before the command, in milliseconds; 0 for now. */
  writtenAt: number;
  /** Its times and size as they were found; undefined when it was gone. */
  found?: readonly number[];
}

/** What speaks for that a change was meant, or made by somebody else. */
export interface Circumstances {
  vault: string;
  /** The folder for hard links. */
  links: string;
  /** What the commands name below `.marigrove`, as the beginnings of paths; "" for the folder itself. */
  named: readonly string[];
  /** Whether another computer has changed or deleted a file: somebody has pulled meanwhile, or a sync service was at work. */
  isPulled: (path: string) => boolean;
  /** When the command had not begun yet. */
  since: number;
  /** The program was killed, and nobody has seen what was done since. */
  isAfterKill: boolean;
  /** When that was, and the command ended with it; 0 when nobody knows. */
  killedAt: number;
}

/** What has become of the former content of a file. */
export interface Outcome {
  /**
   * - lost: it needs a backup, unless another file holds it.
   * - settled: it needs none, and the file is left as it is now.
   * - back: the file holds it again. Another command may take it once more a moment later.
   * - changing: somebody is writing the file right now. It is looked at again.
   */
  former: 'lost' | 'settled' | 'back' | 'changing';
  /** The `fileState` of a file that holds it again. */
  state?: string;
  /** What the file of a conversation holds now: all that it held before, and perhaps more. */
  joined?: Buffer;
  /** The version of a skill that holds the former text. */
  version?: string;
  /** What a file held that was put back, or deleted again. */
  replaced?: FormerContent;
}

const LOST: Outcome = { former: 'lost' };
const SETTLED: Outcome = { former: 'settled' };
const BACK: Outcome = { former: 'back' };

/** Some file systems count time in steps of two seconds. */
const TOLERANCE_MS = 3000;

/**
 * Puts a file of the program back that a command has changed or deleted, unless that was meant.
 */
export function putBack(file: Taken, around: Circumstances): Outcome {
  const kind = kindOf(file.path);
  if (kind === 'person') return LOST;
  const path = fullPathOf(around.vault, file.path);
  const names = namesOf(file.path, around);

  if (fileState(path) === undefined) {
    if (file.found) return { former: 'changing' }; // perhaps by the program itself, which tells it before the next look
    if (names.length > 0) return kind === 'backup' ? SETTLED : LOST;
    if (around.isPulled(file.path)) return LOST;
    write(path, file);
    return { former: 'back', state: lastOwnState(path) };
  }
  if (kind === 'conversation') {
    return { former: 'back', joined: joinWithEarlier(path, file) };
  }
  const state = fileState(path);
  const now = readFile(around.vault, around.links, file.path);
  if (now?.hash === file.hash) return { former: 'back', state };
  if (kind === 'skill') {
    const content = basename(path) === 'SKILL.md' && file.read();
    if (typeof content !== 'object') return LOST;
    return { former: 'settled', version: keepReplacedText(dirname(path), content).file };
  }
  if (names.some(Boolean)) return kind === 'backup' ? SETTLED : LOST;
  const found = file.found ?? [];
  const isAsFound = timesIn(statSync(path)).every((time, index) => index === 1 || time === found[index]);
  if (!now || !isAsFound) return { former: 'changing' };
  const isGarbled = around.isAfterKill && path.endsWith('.json') && isJson(file.read()) && !isJson(now.text);
  if (mayBeOfOthers(file.path, found, around) && kind !== 'backup' && !isGarbled) return LOST;
  write(path, file, state);
  const replaced = kind === 'backup' ? undefined : contentOf(now, around);
  return { former: 'back', state: lastOwnState(path), replaced };
}

/**
 * Deletes a file again that a person had deleted and a command has brought back, for example from git. Undefined when somebody
 * else may have brought it, or has written to it since.
 */
export function deleteAgain(
  path: string,
  deletedAt: number,
  found: readonly number[],
  around: Circumstances,
): Outcome | undefined {
  if (namesOf(path, around).length > 0 || mayBeOfOthers(path, found, around)) return undefined;
  const now = readFile(around.vault, around.links, path);
  const lastLine = kindOf(path) === 'conversation' ? String(now?.text).trimEnd().split('\n').at(-1) : '';
  const isContinued = Date.parse(textOr(parseRecord(lastLine ?? '')?.timestamp, '')) > deletedAt;
  if (!now || isContinued) return undefined;
  const fullPath = fullPathOf(around.vault, path);
  rmSync(fullPath);
  if (kindOf(path) === 'conversation') return BACK; // without a backup: it holds nothing that was not deleted
  tryTo(() => rmdirSync(dirname(fullPath))); // with its last file
  return { former: 'back', replaced: contentOf(now, around) };
}

const isJson = (text: string | Uint8Array = ''): boolean =>
  tryTo(() => [JSON.parse(Buffer.from(text).toString())]) !== undefined;

/** The names in the commands that mean this file. */
const namesOf = (path: string, { named }: Circumstances): string[] =>
  named.filter((name) => partInOwnFolder(path).startsWith(name));

/** A sync service gives a file the time at which it was written on the other computer. */
function mayBeOfOthers(
  path: string,
  [writtenAt = 0, arrivedAt = 0]: readonly number[],
  around: Circumstances,
): boolean {
  const isOld = writtenAt < Math.max(around.since, arrivedAt) - TOLERANCE_MS;
  const isUnseen = around.isAfterKill && arrivedAt > around.killedAt + TOLERANCE_MS;
  return around.isPulled(path) || isUnseen || isOld || ageOf(writtenAt) < -TOLERANCE_MS;
}

const contentOf = ({ path, mode, hash, text }: ReadFile, { links }: Circumstances): FormerContent => ({
  path,
  mode,
  hash,
  read: () => text ?? linkedFile(links, hash) ?? new Uint8Array(),
});

const partInOwnFolder = (path: string): string =>
  path.slice(path.indexOf(`${OWN_FOLDER}/`) + OWN_FOLDER.length + 1);

/** Returns what the file holds then. */
function joinWithEarlier(path: string, file: Taken): Buffer {
  for (let attempt = 0; attempt < 3; attempt++) {
    const state = fileState(path);
    const before = Buffer.from(file.read()).toString();
    const now = readFileSync(path);
    const joined = joinConversation(before, now.toString());
    if (joined === undefined) return now;
    const whole = Buffer.from(joined);
    const content = { ...file, ...(joined !== before && { writtenAt: 0 }), read: () => whole };
    if (tryTo(() => [write(path, content, state)])) return whole; // an answer may have been added in between
  }
  throw new Error(`The conversation is being changed: ${path}`);
}

function write(path: string, { mode, writtenAt, read }: Taken, ifStill?: string): void {
  const content = read();
  mkdirSync(dirname(path), { recursive: true });
  if (typeof content === 'string') {
    const temporary = `${path}.${randomUUID()}.tmp`;
    copyFileSync(content, temporary, constants.COPYFILE_FICLONE);
    renameSync(temporary, path);
    return;
  }
  writeFileAtomicSync(path, content, { mode, ifStill });
  // The list of conversations is in the order of these times. Other files tell by theirs who has written them.
  if (writtenAt && path.endsWith('.jsonl')) utimesSync(path, new Date(), new Date(writtenAt));
}
