/*
 * Connects the window to the stored conversations: it registers the handlers that create, list,
 * load, delete and rename them, and the one that adds a steer entry. They share the current
 * session, which is kept in the session system. Creating and loading set it, deleting the current
 * one moves on to the newest, and steering works on it without being given an id. Renaming opens
 * its conversation by id and leaves the current one as it is.
 */
import { existsSync } from 'node:fs';

import type { EventSink } from '../../platform/desktop/types';
import { readSessionInfo } from '../../platform/session-files';
import { FAILURES, errorOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { SteerRequest } from '../../shared/types/chat';
import type { SessionFileInfo } from '../../shared/types/conversations';
import { handle, handleFrom } from '../ipc/handle';
import { log } from '../logging/logger';
import { estimateContextMessagesTokens } from '../model/token-estimation';
import { getAutoCompactTokenThreshold } from '../settings/config-store';
import { getVaultPath, requireVaultPath } from '../vault/current-vault';
import { deleteConversation } from './delete-conversation';
import { openConversation } from './open-sessions';
import { MarigroveSessionManager } from './session-manager';
import {
  createConversation,
  getCurrentSession,
  makeNewestCurrent,
  setCurrentSession,
} from './session-system';

const logger = log.scope('session-system');

export function registerSessionHandlers(): void {
  handle(IPC_CHANNELS.AI_SESSION_CREATE, createSession);
  handle(IPC_CHANNELS.AI_SESSION_LIST, () => {
    // Without a vault the list is empty, whereas the handlers that call requireVaultPath fail.
    const vaultPath = getVaultPath();
    return vaultPath ? MarigroveSessionManager.list(vaultPath) : [];
  });
  // Registered with handleFrom because the handler needs the window that asks, to send it the
  // token usage.
  handleFrom(IPC_CHANNELS.AI_SESSION_LOAD, loadSession);
  handle(IPC_CHANNELS.AI_SESSION_DELETE, deleteSession);
  handle(IPC_CHANNELS.AI_SESSION_RENAME, renameSession);
  handleFrom(IPC_CHANNELS.AI_STEER, steer);
}

async function createSession(name?: string): Promise<{ sessionId: string; sessionFile: string }> {
  const session = await createConversation(name);
  setCurrentSession(session);
  const [sessionId, sessionFile] = [session.getSessionId(), session.getSessionFile()];
  logger.info('Created', sessionId, sessionFile, name);
  return { sessionId, sessionFile };
}

async function loadSession(
  window: EventSink,
  id: string,
  withoutInfo = false,
): Promise<SessionFileInfo | null> {
  const session = await openConversation(id, requireVaultPath('Vault path not set'));
  const path = session.getSessionFile();
  // Null means that the caller wants no info, undefined that the file could not be read. Only the
  // second is an error.
  const info = withoutInfo ? null : await readSessionInfo(path).catch(() => undefined);
  // The check for the file matters when the info was not wanted, since nothing has read the file
  // then. Throwing before the next line keeps the previous session current.
  if (info === undefined || !existsSync(path)) throw errorOf(FAILURES.sessionGone, { id });
  setCurrentSession(session);
  reportSize(window, session);
  logger.info('Loaded', session.getSessionId(), path);
  return info;
}

/**
 * Sends how full the context is. An error is only logged, because the conversation can be used
 * without this number.
 */
function reportSize(window: EventSink, session: MarigroveSessionManager): void {
  try {
    // Prefers the count that was recorded for the last answer. There is none in a new conversation
    // or right after a compaction, so the messages of the context are estimated instead.
    const used =
      session.getLastRealUsage()?.totalTokens ??
      estimateContextMessagesTokens(session.buildSessionContext().messages);
    const total = getAutoCompactTokenThreshold();
    window.send(IPC_CHANNELS.AI_TOKEN_USAGE, { sessionId: session.getSessionId(), used, total });
    logger.debug('Token estimate on load:', used);
  } catch (error) {
    logger.warn('Failed to estimate tokens on session load:', error);
  }
}

async function deleteSession(id: string): Promise<boolean> {
  const vaultPath = requireVaultPath('Vault path not set');
  // The deletion comes first, so that the conversation can no longer be picked as the newest
  // below.
  if (!(await deleteConversation(id))) throw errorOf(FAILURES.sessionGone, { id });
  // Deleting another conversation leaves the current one open.
  if (getCurrentSession()?.getSessionId() === id) await makeNewestCurrent(vaultPath);
  logger.info('Deleted', id);
  return true;
}

/** With a title that a model has made, so one that the person has set meanwhile stays. */
async function renameSession(id: string, name: string): Promise<boolean> {
  const session = await openConversation(id, requireVaultPath('Vault path not set'));
  // False tells the caller that the name was not changed.
  if (session.getLastSessionMeta()?.customTitle) return false;
  session.setSessionName(name);
  logger.info('Renamed', session.getSessionId());
  return true;
}

/** Only adds an entry to the session, which the window shows. It does not affect the agent. */
function steer(window: EventSink, { entryId, reason }: SteerRequest): boolean {
  const session = getCurrentSession();
  if (!session) throw new Error('Session manager not initialized');
  // The entry must belong to the current session. An id from another conversation is refused
  // before anything is stored or sent.
  if (!session.getEntry(entryId)) throw new Error(`Entry not found: ${entryId}`);
  // Stored before the window hears of it, so a failure here sends no update.
  session.appendSteer(entryId, reason);
  window.send(IPC_CHANNELS.AI_QUEUE_UPDATE, { entryId, reason });
  logger.debug('Steered', entryId);
  return true;
}
