import { finishMovedSessions, saveUnsaved } from '../../platform/session-files';
import { log } from '../logging/logger';
import { getVaultPath, requireVaultPath } from '../vault/current-vault';
import { prepareForGit } from '../vault/files/git-files';
import { makeFolder } from '../vault/files/vault-folder';
import { sessionsDirOf } from './data-folders';
import { forgetConversations, rememberConversation } from './open-sessions';
import { MarigroveSessionManager } from './session-manager';

const logger = log.scope('session-system');

let sessionManager: MarigroveSessionManager | undefined;

/** The current conversation, which the window has created or loaded last. */
export const getCurrentSession = (): MarigroveSessionManager | undefined => sessionManager;

export function setCurrentSession(session: MarigroveSessionManager): void {
  sessionManager = session;
  rememberConversation(session);
}

/** Creates a conversation and its file. It does not become the current one. */
export async function createConversation(name?: string): Promise<MarigroveSessionManager> {
  const session = await MarigroveSessionManager.create(requireVaultPath('Vault path not set'));
  if (name) session.setSessionName(name);
  session.persist();
  return session;
}

/** Vault service: the open conversations. */
export function startSessions(): () => Promise<void> {
  const started = initSessionSystem();
  return async () => {
    await started;
    await saveUnsaved();
    sessionManager = undefined;
    forgetConversations(); // a copy of the vault has conversations with the same ids
  };
}

/** Finishes what the end of the program has interrupted, and opens the newest conversation. */
export async function initSessionSystem(): Promise<void> {
  const vaultPath = getVaultPath();
  if (!vaultPath) return logger.debug('Skipped: vaultPath not set');
  try {
    makeFolder(sessionsDirOf(vaultPath), vaultPath);
    prepareForGit(vaultPath);
  } catch (error) {
    return logger.error('Failed to create session directory:', error);
  }
  try {
    await finishMovedSessions(sessionsDirOf(vaultPath));
  } catch (error) {
    logger.error('Failed to complete the conversations of a moved vault:', error);
  }
  await makeNewestCurrent(vaultPath);
}

/** Makes the conversation that changed last the current one, or creates a new one. */
export async function makeNewestCurrent(vaultPath: string): Promise<void> {
  try {
    const session = await openNewest(vaultPath);
    setCurrentSession(session);
    logger.info('Initialized', session.getSessionId(), session.getSessionFile());
  } catch (error) {
    logger.error('Failed to create session manager:', error);
  }
}

async function openNewest(vaultPath: string): Promise<MarigroveSessionManager> {
  try {
    return await MarigroveSessionManager.continueRecent(vaultPath);
  } catch {
    logger.info('Created new session (no recent found)');
    return MarigroveSessionManager.create(vaultPath);
  }
}
