import { CompactService } from '../ai/compaction/compact-service';
import { getMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { getVaultPath } from '../vault/file-service';
import { makeFolder } from '../vault/vault-folder';
import { sessionsDirOf } from './data-folders';
import { MarigroveSessionManager } from './session-manager';
import { sessionStore } from './session-store';

const logger = log.scope('session-system');

let sessionManager: MarigroveSessionManager | undefined;
let compactService: CompactService | undefined;

/** The conversation on screen, as far as the window has told. */
export const getCurrentSession = (): MarigroveSessionManager | undefined => sessionManager;

export function setCurrentSession(session: MarigroveSessionManager): void {
  sessionManager = session;
  sessionStore.register(session.getSessionId(), session);
}

/** Compacts the conversation on screen, when the person asks for it. */
export const getCompactService = (): CompactService | undefined => compactService;

/** Takes up the conversation that changed last in the vault, or a new one. */
export async function initSessionSystem(): Promise<void> {
  const vaultPath = getVaultPath();
  if (!vaultPath) return logger.debug('Skipped: vaultPath not set');
  try {
    makeFolder(sessionsDirOf(vaultPath), vaultPath);
  } catch (error) {
    return logger.error('Failed to create session directory:', error);
  }
  try {
    const session = await openNewest(vaultPath);
    if (getVaultPath() !== vaultPath) return undefined; // another vault was chosen meanwhile
    setCurrentSession(session);
    logger.info('Initialized', session.getSessionId(), session.getSessionFile());
  } catch (error) {
    logger.error('Failed to create session manager:', error);
  }
  compactService = new CompactService(getMainWindow, getCurrentSession);
  return undefined;
}

async function openNewest(vaultPath: string): Promise<MarigroveSessionManager> {
  try {
    return await MarigroveSessionManager.continueRecent(vaultPath);
  } catch {
    logger.info('Created new session (no recent found)');
    return MarigroveSessionManager.create(vaultPath);
  }
}
