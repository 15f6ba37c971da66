import { linkSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { fileState, writeFileAtomicSync } from '../../platform/files';
import { ageOf } from '../../shared/stopwatch';
import { tryTo } from '../../shared/values';
import type { LostText } from '../vault/files/back-up';
import { keepReplacedText } from '../vault/files/skill-versions';
import { fullPathOf, kindOf, OWN_FOLDER } from './guarded-files';
import { joinConversation } from './join-conversation';
import { readFile, timesIn } from './read-files';

/** A file that was changed or deleted while a command ran. */
export interface Taken extends LostText {
  /** Of the former content. */
  hash: string;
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
  /** Somebody has pulled meanwhile: what git has changed or deleted, another computer has. */
  hasPulled: boolean;
  /** When the command had not begun yet. */
  since: number;
  /** Nobody knows when the command ended, and what was done since. */
  isAfterKill: boolean;
}

interface Outcome {
  /** Whether the former content needs no backup. */
  isKept: boolean;
  /** The version of a skill that holds it. */
  version?: string;
  /** What a file held that was put back. */
  replaced?: LostText;
}

const IS_KEPT: Outcome = { isKept: true };
const IS_LOST: Outcome = { isKept: false };

/** Some file systems count time in steps of two seconds. */
const TOLERANCE_MS = 3000;

/**
 * Puts a file of the program back that a command has changed or deleted, unless that was meant.
 */
export function putBack(file: Taken, around: Circumstances): Outcome {
  const kind = kindOf(file.path);
  if (kind === 'person') return IS_LOST;
  const path = fullPathOf(around.vault, file.path);
  const names = around.named.filter((name) => partInOwnFolder(file.path).startsWith(name));

  if (fileState(path) === undefined) {
    if (names.length > 0) return { isKept: kind === 'backup' };
    if (around.hasPulled) return IS_LOST;
    write(path, file);
    return IS_KEPT;
  }
  if (kind === 'conversation') {
    joinWithEarlier(path, file);
    return IS_KEPT;
  }
  const state = fileState(path);
  const now = readFile(around.vault, around.links, file.path);
  if (now?.hash === file.hash) return IS_KEPT;
  if (kind === 'skill') {
    const content = basename(path) === 'SKILL.md' && file.read();
    if (typeof content !== 'object') return IS_LOST;
    return { isKept: true, version: keepReplacedText(dirname(path), content).file };
  }
  if (names.some(Boolean)) return { isKept: kind === 'backup' };
  const [writtenAt = 0] = file.found ?? [];
  const isOthers = writtenAt < around.since - TOLERANCE_MS || ageOf(writtenAt) < -TOLERANCE_MS;
  const mayBeOthers = around.hasPulled || around.isAfterKill || isOthers;
  if (mayBeOthers && kind !== 'backup') return IS_LOST;
  const isAsFound = timesIn(statSync(path)).every(
    (time, index) => index === 1 || time === file.found?.[index],
  );
  if (!now || !isAsFound) return IS_LOST; // somebody has just written it
  write(path, file, state);
  const read = () => now.text ?? join(around.links, now.hash);
  return { isKept: true, ...(kind !== 'backup' && { replaced: { path: file.path, mode: now.mode, read } }) };
}

const partInOwnFolder = (path: string): string =>
  path.slice(path.indexOf(`${OWN_FOLDER}/`) + OWN_FOLDER.length + 1);

function joinWithEarlier(path: string, file: Taken): void {
  for (let attempt = 0; attempt < 3; attempt++) {
    const state = fileState(path);
    const before = Buffer.from(file.read()).toString();
    const joined = joinConversation(before, readFileSync(path, 'utf8'));
    if (joined === undefined) return;
    const content = { ...file, ...(joined !== before && { writtenAt: 0 }), read: () => Buffer.from(joined) };
    if (tryTo(() => [write(path, content, state)])) return; // an answer may have been added in between
  }
  throw new Error(`The conversation is being changed: ${path}`);
}

function write(path: string, { mode, writtenAt, read }: Taken, ifStill?: string): void {
  const content = read();
  mkdirSync(dirname(path), { recursive: true });
  if (typeof content === 'string') {
    const temporary = `${content}.tmp`;
    rmSync(temporary, { force: true });
    linkSync(content, temporary);
    renameSync(temporary, path);
    return;
  }
  writeFileAtomicSync(path, content, { mode, ifStill });
  // Lists are in the order of these times.
  if (writtenAt) utimesSync(path, new Date(), new Date(writtenAt));
}
