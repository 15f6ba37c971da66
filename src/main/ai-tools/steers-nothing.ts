import { getMemoryFolder } from '../memory/memory-settings';
import { pathInVault } from '../vault/current-vault';
import { resolveToolPath } from '../vault/files/path-validator';

/**
 * Whether a file lies in the vault, where it has backups, and tells later conversations nothing, as the notes of memories, the index
 * of a project and hidden files do.
 */
export async function steersNothing(path: string): Promise<boolean> {
  const { valid, fullPath } = await resolveToolPath(path);
  if (!valid) return true; // the tool refuses it
  const file = plain(pathInVault(fullPath));
  const isOutsideOrHidden = /^(?:[a-z]:|\/)|(?:^|\/)\./.test(file);
  const isMemory = file.startsWith(`${plain(getMemoryFolder())}/`);
  return !isOutsideOrHidden && !isMemory && !/(?:^|\/)moc\.md$/.test(file);
}

/** Disks of macOS and Windows find a file in any case, and in both spellings of "ü". */
const plain = (path: string): string => path.normalize().toLowerCase();
