import { readFileSync } from 'node:fs';

import { deleteSession, sessionPaths } from '../../platform/session-files';
import { createPacer } from '../../platform/threads';
import { tryTo } from '../../shared/values';
import { disposeShellSession } from '../bash/bash-session';
import { bringBack } from '../guard/guard';
import { log } from '../logging/logger';
import { deleteResults, resultsNamedIn } from '../tool-results/keep-result';
import { activeChatRuns } from './active-chat-runs';
import { getSessionsDir } from './data-folders';
import { forgetConversation, getOpenConversation } from './open-sessions';
import { pathsOfSession } from './session-paths';

const logger = log.scope('delete-conversation');

const listeners = new Set<(sessionId: string) => void>();

/** Calls the listener before each deletion. For areas that `sessions` must not import. */
export function beforeConversationDeleted(listener: (sessionId: string) => void): void {
  listeners.add(listener);
}

/**
 * Deletes a conversation and aborts its run, which cannot write to the file any more. Needs the complete id, because a
 * part could match several conversations. Returns false when there is none. A copy that has just come from another computer
 * stays: it may hold messages that were never shown here.
 */
export async function deleteConversation(sessionId: string): Promise<boolean> {
  for (const listener of listeners) listener(sessionId);
  const cached = getOpenConversation(sessionId);
  const findPath = () => cached?.getSessionFile() ?? pathsOfSession(sessionId, getSessionsDir())[0];
  const path = findPath() ?? ((await bringBack()) ? findPath() : undefined);
  const results = new Set(path && tryTo(() => resultsNamedIn(readFileSync(path))));
  if (path) await deleteSession(path);
  forgetConversation(sessionId);
  activeChatRuns.abort(sessionId);
  disposeShellSession(sessionId);
  await deleteUnnamed(results).catch((error) => logger.warn('Results of tools could not be deleted:', error));
  return path !== undefined;
}

/** Deletes long results of tools that no other conversation names. */
async function deleteUnnamed(results: Set<string>): Promise<void> {
  const pause = createPacer();
  for (const path of results.size > 0 ? sessionPaths(getSessionsDir()) : []) {
    await pause();
    const conversation = readFileSync(path);
    if (!conversation.includes('tool-results')) continue; // saves most of the time
    for (const name of results) if (conversation.includes(name)) results.delete(name);
  }
  if (results.size > 0) deleteResults(results);
}
