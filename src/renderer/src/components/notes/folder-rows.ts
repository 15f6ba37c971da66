import type { NoteTreeNode } from '../../../../shared/types/notes';

/** The folders that were opened and closed by hand; the others are open at the top level only. */
export interface FoldedPaths {
  opened: ReadonlySet<string>;
  closed: ReadonlySet<string>;
}

export interface FolderRow {
  folder: NoteTreeNode;
  level: number;
  isOpen: boolean;
  hasFolders: boolean;
}

const isFolder = ({ type }: NoteTreeNode): boolean => type === 'folder';

/** The visible rows of the tree, from top to bottom. */
export function folderRows(tree: NoteTreeNode[], folded: FoldedPaths, level = 0): FolderRow[] {
  return tree.filter(isFolder).flatMap((folder) => {
    const { path, children = [] } = folder;
    const isOpen = level === 0 ? !folded.closed.has(path) : folded.opened.has(path);
    const row = { folder, level, isOpen, hasFolders: children.some(isFolder) };
    return isOpen ? [row, ...folderRows(children, folded, level + 1)] : [row];
  });
}

export function toggleFolder(
  { opened, closed }: FoldedPaths,
  { folder, level, isOpen }: FolderRow,
): FoldedPaths {
  const [path, isTop] = [folder.path, level === 0];
  return {
    opened: isOpen || isTop ? without(opened, path) : new Set(opened).add(path),
    closed: isOpen && isTop ? new Set(closed).add(path) : without(closed, path),
  };
}

const without = (paths: ReadonlySet<string>, path: string) =>
  new Set([...paths].filter((other) => other !== path));
