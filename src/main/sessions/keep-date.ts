import { statSync, utimesSync } from 'node:fs';

import type { MarigroveSessionManager } from './session-manager';

/**
 * Changes a conversation without making it the newest of the list, which is ordered by the modification times of the
 * files. The time grows by a second, because copying programs such as rsync go by it: with the same time, the old file
 * of another computer would replace the change.
 */
export function keepDate(session: MarigroveSessionManager, change: () => void): void {
  const path = session.getSessionFile();
  const readTime = () => statSync(path, { throwIfNoEntry: false })?.mtimeMs;
  const modifiedAt = readTime();
  change();
  if (modifiedAt === undefined || modifiedAt === readTime()) return;
  utimesSync(path, new Date(), new Date(modifiedAt + 1000));
}
