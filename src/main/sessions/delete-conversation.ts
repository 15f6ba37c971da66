import { basename } from 'node:path';

import { deleteSession, sessionPaths } from '../../platform/session-files';
import { disposeShellSession } from '../bash/bash-session';
import { activeChatRuns } from './active-chat-runs';
import { getSessionsDir } from './data-folders';
import { sessionStore } from './session-store';

/**
 * Deletes a conversation and aborts its run, which cannot write to the file any more. Needs the complete id, because a
 * part could match several conversations. Returns false when there is none.
 */
export async function deleteConversation(sessionId: string): Promise<boolean> {
  const cached = sessionStore.get(sessionId);
  const paths = cached ? [cached.getSessionFile()] : pathsOf(sessionId);
  for (const path of paths) await deleteSession(path);
  sessionStore.unregister(sessionId);
  activeChatRuns.abort(sessionId);
  disposeShellSession(sessionId);
  return paths.length > 0;
}

function pathsOf(sessionId: string): string[] {
  if (!sessionId) return [];
  return sessionPaths(getSessionsDir()).filter(
    (path) => basename(path, '.jsonl').split('_').at(-1) === sessionId,
  );
}
