import { errorOf, FAILURES } from '../../shared/failures';
import { getVaultPath } from '../vault/current-vault';
import { hasSeen, rememberRead } from '../vault/files/seen-files';
import { pathForTools, safeJoinVault } from '../vault/files/vault-path';
import { isReadable } from './read-note-tool';

/**
 * Throws before an agent replaces a text that it has not seen. The error does not show the text: a model that repeats the call
 * would write over it.
 */
export async function requireSeen(path: string): Promise<void> {
  if (await hasSeen(path)) return;
  const vault = getVaultPath();
  const isForTool = safeJoinVault(vault, path) !== undefined && (await isReadable(path));
  if (!isForTool) await rememberRead(path); // or the agent could never write it
  // Small models read the log of a task and then repeat their call, with only the new entry.
  const how = ` with ${isForTool ? 'read_note_content' : 'bash'}, and keep what is to stay: ${pathForTools(vault, path)}`;
  throw errorOf(FAILURES.notSeen, { how });
}
