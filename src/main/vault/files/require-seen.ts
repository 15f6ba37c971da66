import { errorOf, FAILURES } from '../../../shared/failures';
import { pathInVault } from '../current-vault';

/** What an agent knows of files. */
export interface Reader {
  /** Whether somebody has changed a file since the agent last saw it. */
  hasChanged(path: string): Promise<boolean>;
  /** Whether the agent has seen all that stands in a file now. */
  hasSeen(path: string): Promise<boolean>;
  remember(path: string, written?: string): Promise<void>;
  /** The folder of this path that is no longer there, and where its notes are now, if that is known. Told once. */
  findMovedFolder(path: string): Promise<{ folder: string; place?: string } | undefined>;
}

/** Throws before an agent replaces a text that it has not seen. The next call passes, because the agent knows by then. */
export async function requireSeen(path: string, reader: Reader | undefined): Promise<void> {
  if (!(await reader?.hasChanged(path))) return;
  await reader?.remember(path);
  throw errorOf(FAILURES.notSeen);
}

/** Throws once before an agent makes a folder again that somebody has renamed, moved or deleted. */
export async function requireFolder(path: string, reader: Reader | undefined): Promise<void> {
  const moved = await reader?.findMovedFolder(path);
  if (!moved) return;
  const folder = pathInVault(moved.folder);
  if (moved.place === undefined) throw errorOf(FAILURES.folderGoneSinceSeen, { folder });
  throw errorOf(FAILURES.folderMovedSinceSeen, { folder, place: pathInVault(moved.place) });
}
