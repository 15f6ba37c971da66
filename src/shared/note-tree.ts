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

/**
 * The tree with one note replaced, added, or removed if none is given. Only the folders above it are copied, so that an
 * edit somewhere in a large vault costs next to nothing.
 */
export function changeNote(
  level: NoteTreeNode[],
  path: string,
  note?: NoteTreeNode,
  from = 0,
): NoteTreeNode[] {
  const end = path.indexOf('/', from);
  const type = end === -1 ? 'note' : 'folder';
  const own = end === -1 ? path : path.slice(0, end);
  const old = level.find((node) => node.path === own && node.type === type);
  const others = level.filter((node) => node !== old);
  let next = note;
  if (type === 'folder') {
    const children = changeNote(old?.children ?? [], path, note, end + 1);
    next = children.length > 0 ? { name: nameOf(own), path: own, type, children } : undefined;
  }
  if (!next) return others;
  const place = others.findIndex((node) => compareNodes(next, node) < 0);
  return others.toSpliced(place === -1 ? others.length : place, 0, next);
}

/** The note or folder with this path. */
export function findNode(level: NoteTreeNode[], path: string): NoteTreeNode | undefined {
  for (const node of level) {
    if (node.path === path) return node;
    if (node.children && path.startsWith(`${node.path}/`)) {
      const found = findNode(node.children, path);
      if (found) return found;
    }
  }
  return undefined;
}

export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

function compareNodes(a: NoteTreeNode, b: NoteTreeNode): number {
  if (a.type !== b.type) return a.type === 'folder' ? -1 : 1;
  return a.type === 'folder' ? byName(a.name, b.name) : (b.mtime ?? 0) - (a.mtime ?? 0);
}
