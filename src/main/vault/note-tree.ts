/*
 * Turns a flat list of notes into nested folders, either from index rows or from a walk of the
 * disk. Both builders only map their source to nodes and leave nesting and sorting to
 * `assembleTree`, so the two trees follow the same order.
 */
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

import type { NoteTreeNode } from '../../shared/types/notes';
import type { NoteTreeRow } from './note-index-types';
import { extractNoteMetadata } from './note-metadata';
import { readEach, walk } from './vault-walk';

const byName = new Intl.Collator('zh').compare;

/** Builds the tree from the index: fast, but without folders that contain no notes. */
export function buildNoteTreeFromRows(rows: NoteTreeRow[]): NoteTreeNode[] {
  return assembleTree(
    rows.map((row) => ({
      name: nameOf(row.path),
      path: row.path,
      type: 'note',
      mtime: row.mtime_ms,
      ...(row.title && { title: row.title }),
      ...(row.cover_ref && { coverRef: row.cover_ref }),
      ...(row.tags.length > 0 && { tags: row.tags }),
      ...(row.preview && { preview: row.preview }),
    })),
  );
}

/** Builds the tree from the disk, while there is no index. Includes empty folders. */
export async function buildNoteTree(vaultPath: string): Promise<NoteTreeNode[]> {
  // The ending is compared exactly, so `A.MD` does not appear.
  const entries = (await walk(vaultPath)).filter(({ path, isFolder }) => isFolder || path.endsWith('.md'));
  const details = await readEach(entries, async ({ path, isFolder }) => {
    if (isFolder) return {};
    const file = join(vaultPath, path);
    const [raw, { mtimeMs }] = await Promise.all([readFile(file, 'utf8'), stat(file)]);
    return { mtime: mtimeMs, ...extractNoteMetadata(raw) };
  });
  return assembleTree(
    entries.map(({ path, isFolder }, index) => ({
      name: nameOf(path),
      path,
      type: isFolder ? 'folder' : 'note',
      ...(isFolder && { children: [] }),
      ...details[index],
    })),
  );
}

const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** Adds each node to its parent folder and creates missing folders. */
function assembleTree(nodes: NoteTreeNode[]): NoteTreeNode[] {
  // Maps a folder path to the very array its node holds as `children`; the empty path is the top
  // level. Filling or sorting an array here therefore changes the tree itself.
  const levels = new Map<string, NoteTreeNode[]>([['', []]]);
  const levelOf = (folder: string): NoteTreeNode[] => {
    const known = levels.get(folder);
    if (known) return known;
    const children: NoteTreeNode[] = [];
    // For `a/b/n.md` alone, this creates `a/b`, whose own placing creates `a` in the same way,
    // until the top level ends the recursion.
    place({ name: nameOf(folder), path: folder, type: 'folder', children });
    return children;
  };
  const place = (node: NoteTreeNode) => {
    // Registered before the parent is looked up. A folder node must come before its contents, or
    // `levelOf` has already made a second one.
    if (node.children) levels.set(node.path, node.children);
    // Without a slash the index is -1, and `slice(0, -1)` would make `n.md` a child of a folder
    // `n.m`; the 0 leads to the top level.
    levelOf(node.path.slice(0, Math.max(0, node.path.lastIndexOf('/')))).push(node);
  };
  for (const node of nodes) place(node);
  for (const level of levels.values()) level.sort(compareNodes);
  return levels.get('') ?? [];
}

function compareNodes(a: NoteTreeNode, b: NoteTreeNode): number {
  if (a.type !== b.type) return a.type === 'folder' ? -1 : 1;
  // Folders go by name, notes by time with the newest first; a note without a time comes last.
  return a.type === 'folder' ? byName(a.name, b.name) : (b.mtime ?? 0) - (a.mtime ?? 0);
}
