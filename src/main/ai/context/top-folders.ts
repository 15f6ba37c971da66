import { listFolder } from '../../../platform/files';
import { shorten } from '../../../shared/cut-text';
import { isExcludedDir } from '../../ai-tools/search-walk';

const MOST_FOLDERS = 12;
const MOST_LETTERS = 24;

/**
 * The top folders of the vault on one line. Their names tell in which languages the notes are, and a search needs words in
 * each of them. Undefined without any.
 */
export function describeTopFolders(vaultPath: string): string | undefined {
  const names = listFolder(vaultPath)
    .filter((entry) => entry.isDirectory() && !isExcludedDir(entry.name))
    .map(({ name }) => shorten(name.normalize().replace(/[\s\p{Cc}]+/gu, ' '), MOST_LETTERS))
    .toSorted((a, b) => a.localeCompare(b));
  const more = names.length > MOST_FOLDERS ? ', …' : '';
  return names.length > 0 ? `Top folders: ${names.slice(0, MOST_FOLDERS).join(', ')}${more}` : undefined;
}
