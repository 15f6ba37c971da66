import { basename } from 'node:path';

import { sessionPaths } from '../../platform/session-files';
import { readSessionSummary } from './session-summary';

/**
 * Whether a file has the name that the program gave it. Sync services leave copies with other names, such as
 * "… (conflicted copy).jsonl", "… 2.jsonl" or "Copy of ….jsonl", which hold the same conversation id.
 */
export const hasOwnName = (path: string, sessionId: string): boolean =>
  basename(path).endsWith(`_${sessionId}.jsonl`) && !basename(path).includes(' ');

/** Files whose name contains the id or a part of it; the conversation's own file comes before its copies. */
export function pathsWithId(sessionId: string, folder: string): string[] {
  if (!sessionId) return [];
  const paths = sessionPaths(folder).filter((path) => basename(path).includes(sessionId));
  const isOwn = (path: string) => hasOwnName(path, sessionId);
  return [...paths.filter(isOwn), ...paths.filter((path) => !isOwn(path))];
}

/** The file of a conversation and all copies of it. Needs the complete id. */
export const pathsOfSession = (sessionId: string, folder: string): string[] =>
  pathsWithId(sessionId, folder).filter(
    (path) => hasOwnName(path, sessionId) || readSessionSummary(path)?.id === sessionId,
  );
