import { relative } from 'node:path';

import { getMemoryFolder } from '../memory/memory-settings';
import { getVaultPath } from '../vault/current-vault';
import { resolveToolPath } from '../vault/files/path-validator';
import { truePath } from '../vault/files/true-path';
import { withSlashes } from '../vault/files/vault-path';

/**
 * Whether a file is a note of the vault, where it has backups, and tells later conversations nothing, as the notes of memories, the
 * index of a project and hidden ones do. Any other file may run one day: Python takes a "json.py" in its folder for its own. Both
 * the path of the note and the place to which links lead have to be harmless.
 */
export async function steersNothing(path: string): Promise<boolean> {
  const { valid, fullPath } = await resolveToolPath(path);
  if (!valid) return true; // the tool refuses it
  const vault = getVaultPath();
  const places = [relative(vault, fullPath), relative(await truePath(vault), await truePath(fullPath))];
  return places.every((place) => {
    const file = plain(withSlashes(place));
    const isOutsideOrHidden = /^(?:[a-z]:|\/)|(?:^|\/)\./.test(file);
    const isMemory = file.startsWith(`${plain(getMemoryFolder())}/`);
    return file.endsWith('.md') && !isOutsideOrHidden && !isMemory && !/(?:^|\/)moc\.md$/.test(file);
  });
}

/** Disks of macOS and Windows find a file in any case, and in both spellings of "ü". */
const plain = (path: string): string => path.normalize().toLowerCase();
