import type { NoteTreeNode } from './types/notes';

const byName = new Intl.Collator('zh').compare;

/**
 * Builds the tree from a flat list: adds each node to its folder and creates missing folders. In each folder, folders
 * come first, then the notes, the last changed one first.
 */
export function assembleNoteTree(nodes: Iterable<NoteTreeNode>): NoteTreeNode[] {
  const levels = new Map<string, NoteTreeNode[]>([['', []]]);
  const levelOf = (folder: string): NoteTreeNode[] => {
    const known = levels.get(folder);
    if (known) return known;
    const children: NoteTreeNode[] = [];
    place({ name: nameOf(folder), path: folder, type: 'folder', children });
    return children;
  };
  const place = (node: NoteTreeNode) => {
    if (node.children) levels.set(node.path, node.children);
    levelOf(node.path.slice(0, Math.max(0, node.path.lastIndexOf('/')))).push(node);
  };
  for (const node of nodes) place(node);
  for (const level of levels.values()) level.sort(compareNodes);
  return levels.get('') ?? [];
}

export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

function compareNodes(a: NoteTreeNode, b: NoteTreeNode): number {
  if (a.type !== b.type) return a.type === 'folder' ? -1 : 1;
  return a.type === 'folder' ? byName(a.name, b.name) : (b.mtime ?? 0) - (a.mtime ?? 0);
}
