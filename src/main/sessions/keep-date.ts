import { statSync, utimesSync } from 'node:fs';

import { rememberOwnChange } from '../../platform/files';
import type { MarigroveSessionManager } from './session-manager';

/**
 * Changes a conversation without making it the newest of the list, which is ordered by the modification times of the
 * files. The time moves on to the next second, because copying programs such as rsync go by it: with the same time, the
 * old file of another computer would replace the change.
 */
export function keepDate(session: MarigroveSessionManager, change: () => void): void {
  const path = session.getSessionFile();
  const before = statSync(path, { throwIfNoEntry: false });
  change();
  const after = statSync(path, { throwIfNoEntry: false });
  if (!before || !after || before.size === after.size) return;
  const second = Math.floor(before.mtimeMs / 1000) + 1;
  utimesSync(path, new Date(), second);
  rememberOwnChange(path, { added: '' });
}
