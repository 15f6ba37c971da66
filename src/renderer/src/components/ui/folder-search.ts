import { foldCase } from '../../../../shared/fold-case';
import { isHiddenFolder, spellAsExisting } from '../../lib/folder-spelling';

const MOST_ROWS = 15;

/** A row of the folder list. A new folder is one that was typed and does not exist. */
export interface FolderRow {
  folder: string;
  isNew: boolean;
}

/** The rows for a search text, in the order of the vault. */
export function findFolders(folders: string[], search: string, offersNew: boolean): FolderRow[] {
  const key = foldCase(search.trim());
  const found = folders.filter((folder) => foldCase(folder).includes(key)).slice(0, MOST_ROWS);
  const rows = found.map((folder) => ({ folder, isNew: false }));
  const typed = spellAsExisting(search, folders);
  const isNew = offersNew && typed !== '' && !folders.includes(typed) && !isHiddenFolder(typed);
  return isNew ? [{ folder: typed, isNew }, ...rows] : rows;
}
