const MOST_ROWS = 15;

/** A row of the folder list. A new folder is one that was typed and does not exist. */
export interface FolderRow {
  folder: string;
  isNew: boolean;
}

/** The rows for a search text, in the order of the vault. */
export function findFolders(folders: string[], search: string, offersNew: boolean): FolderRow[] {
  const wanted = search.trim();
  const lower = wanted.toLowerCase();
  const found: FolderRow[] = [];
  if (offersNew && wanted && !isHiddenFolder(wanted) && !findSameFolder(folders, wanted)) {
    found.push({ folder: wanted, isNew: true });
  }
  const most = found.length + MOST_ROWS;
  for (const folder of folders) {
    if (found.length === most) break;
    if (folder.toLowerCase().includes(lower)) found.push({ folder, isNew: false });
  }
  return found;
}

/** The existing folder that a typed path means, so that "projects" makes no second folder beside "Projects". */
export function findSameFolder(folders: string[], typed: string): string | undefined {
  const lower = typed.trim().toLowerCase();
  return (
    folders.find((folder) => folder === typed) ?? folders.find((folder) => folder.toLowerCase() === lower)
  );
}

/** Notes in a hidden folder appear in no list of the program. */
export const isHiddenFolder = (path: string): boolean =>
  path.split(/[/\\]/).some((part) => part.trimStart().startsWith('.'));
