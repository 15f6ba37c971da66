import { errorOf, FAILURES } from '../../../shared/failures';
import { getVaultPath, pathInVault } from '../current-vault';
import { pathForTools, safeJoinVault } from './vault-path';

/** What an agent knows of files. */
export interface Reader {
  /** Whether somebody has changed a file since the agent last saw it. */
  hasChanged(path: string): Promise<boolean>;
  /** The same, and also whether the agent has seen it only after it had composed its call. */
  hasUnseen(path: string): Promise<boolean>;
  /** Whether the agent has seen all that stands in a file now. */
  hasSeen(path: string): Promise<boolean>;
  remember(path: string, written?: string): Promise<void>;
  /** The same for a file that the agent gets to know only now: the other calls of this answer were composed before. */
  rememberRead(path: string): Promise<void>;
  /** The folder of this path that is no longer there, and where its notes are now, if that is known. Told once. */
  findMovedFolder(path: string): Promise<{ folder: string; place?: string } | undefined>;
}

/** Tells an agent how to get to know a file that it must not change yet. */
export function notSeen(path: string): Error {
  const vault = getVaultPath();
  const tool = safeJoinVault(vault, path) ? 'read_note_content' : 'bash';
  const how = ` with ${tool}, path "${pathForTools(vault, path)}", from line 1, and keep what is new`;
  return errorOf(FAILURES.notSeen, { how });
}

/** Throws before an agent replaces a text that it had not seen when it composed the call. */
export async function requireSeen(path: string, reader: Reader | undefined): Promise<void> {
  if (!(await reader?.hasUnseen(path))) return;
  if (!(await reader?.hasChanged(path))) throw errorOf(FAILURES.readTooLate);
  // Outside the vault the next answer may write: only commands read there, and not every file whole.
  if (!safeJoinVault(getVaultPath(), path)) await reader?.rememberRead(path);
  throw notSeen(path);
}

/** Throws once before an agent makes a folder again that somebody has renamed, moved or deleted. */
export async function requireFolder(path: string, reader: Reader | undefined): Promise<void> {
  const moved = await reader?.findMovedFolder(path);
  if (!moved) return;
  const folder = pathInVault(moved.folder);
  if (moved.place === undefined) throw errorOf(FAILURES.folderGoneSinceSeen, { folder });
  throw errorOf(FAILURES.folderMovedSinceSeen, { folder, place: pathInVault(moved.place) });
}
