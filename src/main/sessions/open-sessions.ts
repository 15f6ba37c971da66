import { FAILURES, errorOf } from '../../shared/failures';
import { bringBack } from '../guard/guard';
import { requireVaultFolder } from '../vault/files/vault-folder';
import { activeChatRuns } from './active-chat-runs';
import { sessionsDirOf } from './data-folders';
import { MarigroveSessionManager } from './session-manager';
import { pathsOfSession, pathsWithId } from './session-paths';
import { joinBranches, takeInCopies } from './take-in-copies';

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

/** Takes in what another computer has written to this conversation. Needs the complete id. */
export async function takeInOtherComputers(id: string, vaultPath: string): Promise<void> {
  const [path, ...copies] = pathsOfSession(id, sessionsDirOf(vaultPath));
  if (path !== undefined) await takeInCopies(path, copies);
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
  if (!isInUse) await bringBack(id); // a command that still runs may have deleted or shortened it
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
  if (knownPath === undefined) await takeInOtherComputers(id, vaultPath);
  const ownPath = open.get(id)?.getSessionFile() ?? knownPath;
  for (const path of ownPath ? [ownPath] : pathsWithId(id, sessionsDirOf(vaultPath))) {
    const session = await MarigroveSessionManager.open(path, vaultPath).catch(() => undefined);
    if (!session) continue;
    // Kept under its complete id, also when only a part was requested. A concurrent call may have opened it already.
    const shared = open.get(session.getSessionId()) ?? session;
    rememberConversation(shared);
    joinBranches(shared);
    return shared;
  }
  open.delete(id);
  return undefined;
}
