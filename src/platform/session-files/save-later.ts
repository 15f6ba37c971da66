import { access } from 'node:fs/promises';

import { pause } from '../../shared/pause';
import { tryTo } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';

const RETRY_EVERY_MS = 3_000;
/** For the last try. A disk that does not answer by then is away. */
const LAST_TRY_MS = 1_000;

interface Session {
  /** The folder that it belongs to. */
  cwd: string;
  isSaved: boolean;
  persist(): void;
}

/** Those with entries that could not be written: the disk is full or away. */
const unsaved = new Set<Session>();
let isRetrying = false;

export function saveLater(session: Session): void {
  unsaved.add(session);
  if (!isRetrying) void retry();
}

async function retry(): Promise<void> {
  isRetrying = true;
  while (unsaved.size > 0) {
    await pause(RETRY_EVERY_MS);
    await saveAll();
  }
  isRetrying = false;
}

async function saveAll(): Promise<void> {
  for (const session of unsaved) {
    // Asked without blocking the program, which writing to a network drive that is away would do for long.
    const isDiskThere = await access(session.cwd).then(
      () => true,
      () => false,
    );
    if (isDiskThere && !session.isSaved) tryTo(() => session.persist());
    if (session.isSaved) unsaved.delete(session);
  }
}

/** Tries once more to write what could not be written, for a program that may end now. */
export const saveUnsaved = (): Promise<boolean> => endsWithin(LAST_TRY_MS, saveAll());
