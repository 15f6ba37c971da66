import { existsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

import { fileIdentity, fileState } from '../../platform/files';
import { hasLastLineOf, readSessionContent, type SessionContent } from '../../platform/session-files';
import { log } from '../logging/logger';
import { activeChatRuns } from './active-chat-runs';
import { keepDate } from './keep-date';
import { MarigroveSessionManager } from './session-manager';

const logger = log.scope('session-copies');

/** For each copy: its state, and the file that has all of its lines. For each merged file: its state. */
const takenIn = new Map<string, string>();

const vaultOf = (path: string): string => dirname(dirname(dirname(path)));

const stateOf = (copy: string, path: string): string => `${fileState(copy)} in ${fileIdentity(path)}`;

/**
 * When two computers have written to one conversation, a sync service keeps the file of one and renames that of the other.
 * Adds what only such copies hold to the file. The copies stay until the conversation is deleted, because one may still be
 * on its way here, or to a third computer. Returns whether the file has changed.
 */
export async function takeInCopies(path: string, copies: readonly string[]): Promise<boolean> {
  const states = new Map(copies.map((copy) => [copy, stateOf(copy, path)]));
  const remember = (copy: string) => takenIn.set(copy, states.get(copy) ?? '');
  const unknown = copies.filter((copy) => takenIn.get(copy) !== states.get(copy));
  if (unknown.length === 0) return false;
  try {
    const missing: string[] = [];
    for (const copy of unknown) {
      if (hasLastLineOf(path, copy)) remember(copy);
      else missing.push(copy);
    }
    return missing.length > 0 && (await takeIn(path, missing, remember));
  } catch (error) {
    logger.warn('The copies of a conversation could not be taken in:', path, error);
    return false;
  }
}

async function takeIn(
  path: string,
  copies: readonly string[],
  remember: (copy: string) => void,
): Promise<boolean> {
  const versions: SessionContent[] = [];
  for (const copy of copies.toSorted()) versions.push(await readSessionContent(copy)); // the same order everywhere
  const id = versions.find(({ header }) => header)?.header?.id ?? '';
  if (activeChatRuns.isBeingAnswered(id)) return false; // the next tool result has to follow its call
  const session = await MarigroveSessionManager.open(path, vaultOf(path));
  const newest = Math.max(...[path, ...copies].map((file) => statSync(file).mtimeMs)); // throws for a deleted file
  const hasChanged = keepDate(session, () => session.takeIn(versions), newest);
  copies.forEach(remember);
  return hasChanged;
}

/**
 * Joins what git has merged into the file of a conversation, or a second program has written to it. Returns whether the
 * file has changed.
 */
export function joinBranches(session: MarigroveSessionManager): boolean {
  if (activeChatRuns.isBeingAnswered(session.getSessionId()) || !existsSync(session.getSessionFile()))
    return false;
  try {
    return keepDate(session, () => session.takeIn([]));
  } catch (error) {
    logger.warn('The branches of a conversation could not be joined:', session.getSessionFile(), error);
    return false;
  }
}

/** The same for a conversation that may not be open. A file without branches is only read once. */
export async function joinMerged(path: string): Promise<boolean> {
  const state = fileState(path) ?? '';
  if (takenIn.get(path) === state) return false;
  takenIn.set(path, state);
  const session = await MarigroveSessionManager.open(path, vaultOf(path)).catch(() => undefined);
  return session !== undefined && joinBranches(session);
}

/** Whether a copy has something that the conversation lacks. */
export async function holdsMore(copy: string, path: string): Promise<boolean> {
  if (!existsSync(path)) return false;
  const [own, other] = [await readSessionContent(path), await readSessionContent(copy)];
  return own.findMissing(other).length > 0;
}
