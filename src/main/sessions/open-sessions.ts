import { existsSync } from 'node:fs';

import { joinCopies } from '../../platform/session-files';
import { FAILURES, errorOf } from '../../shared/failures';
import { bringBack } from '../guard/guard';
import { log } from '../logging/logger';
import { requireVaultFolder } from '../vault/files/vault-folder';
import { activeChatRuns } from './active-chat-runs';
import { sessionsDirOf } from './data-folders';
import { MarigroveSessionManager } from './session-manager';
import { pathsOfSession, pathsWithId } from './session-paths';

/** The open conversations by id. */
const open = new Map<string, MarigroveSessionManager>();

export const getOpenConversation = (id: string): MarigroveSessionManager | undefined => open.get(id);

export const rememberConversation = (session: MarigroveSessionManager): void =>
  void open.set(session.getSessionId(), session);

export const forgetConversation = (id: string): void => void open.delete(id);

export const forgetConversations = (): void => open.clear();

/** Path of the session file, or undefined. */
export const pathOfConversation = (id: string, vaultPath: string): string | undefined =>
  open.get(id)?.getSessionFile() ?? pathsWithId(id, sessionsDirOf(vaultPath))[0];

/**
 * When two computers have written to one conversation, a sync service keeps the file of one and renames that of the other.
 * Joins such copies to the conversation.
 */
export function takeInCopies(id: string, path: string, found: readonly string[]): void {
  const copies = found.filter((copy) => existsSync(copy)); // another call may have joined them meanwhile
  if (copies.length === 0 || activeChatRuns.isBeingAnswered(id)) return; // a tool's result has to follow its call
  const openPath = open.get(id)?.getSessionFile();
  if (openPath !== undefined && copies.includes(openPath)) open.delete(id); // its own file was missing before
  try {
    joinCopies(path, copies);
  } catch (error) {
    log.scope('session-copies').warn('The copies of a conversation could not be joined:', path, error);
  }
}

/** The same for a conversation whose files are not known. Needs the complete id. */
export function takeInOtherComputers(id: string, vaultPath: string): void {
  const [path = '', ...copies] = pathsOfSession(id, sessionsDirOf(vaultPath));
  takeInCopies(id, path, copies);
}

/**
 * Finds a conversation by its id or a part of it, and fails with "Session not found: …". The path, where the caller knows
 * it, saves listing the folder.
 */
export async function openConversation(
  id: string,
  vaultPath: string,
  knownPath?: string,
): Promise<MarigroveSessionManager> {
  const isInUse = open.has(id) && activeChatRuns.isBeingAnswered(id);
  if (!isInUse) await bringBack(); // a command that still runs may have deleted or shortened it
  const session = await findConversation(id, vaultPath, knownPath);
  if (session) return session;
  requireVaultFolder(vaultPath); // otherwise the conversation would seem to be lost
  throw errorOf(FAILURES.sessionGone, { id });
}

async function findConversation(
  id: string,
  vaultPath: string,
  knownPath?: string,
): Promise<MarigroveSessionManager | undefined> {
  const own = open.get(id);
  if (own && activeChatRuns.isBeingAnswered(id)) return own; // read anew, it could lack the call of a running tool
  if (knownPath === undefined) takeInOtherComputers(id, vaultPath);
  const ownPath = open.get(id)?.getSessionFile() ?? knownPath;
  for (const path of ownPath ? [ownPath] : pathsWithId(id, sessionsDirOf(vaultPath))) {
    const session = await MarigroveSessionManager.open(path, vaultPath).catch(() => undefined);
    if (!session) continue;
    // Kept under its complete id, also when only a part was requested. A concurrent call may have opened it already.
    const shared = open.get(session.getSessionId()) ?? session;
    rememberConversation(shared);
    return shared;
  }
  open.delete(id);
  return undefined;
}
