import { stat } from 'node:fs/promises';
import { join } from 'node:path';

import { assembleNoteTree, nameOf } from '../../../shared/note-tree';
import type { NoteSlice, NoteTreeNode } from '../../../shared/types/notes';
import { readEach, scanMarkdownFiles, walk } from '../files/vault-walk';
import type { NoteTreeRow } from '../note-index/note-index-types';
import { parseFrontmatter } from './frontmatter';
import { metadataOf } from './note-metadata';
import { readNoteText } from './note-text';

/** A note of the tree from its row in the index. */
export const toNode = (row: NoteTreeRow): NoteTreeNode => ({
  ...noteAt(row.path),
  mtime: row.mtime_ms,
  ...(row.title && { title: row.title }),
  ...(row.cover_ref && { coverRef: row.cover_ref }),
  ...(row.tags.length > 0 && { tags: row.tags }),
  ...(row.preview && { preview: row.preview }),
});

/** Builds the tree from the disk, while there is no index. Includes empty folders. */
export async function buildNoteTree(vaultPath: string): Promise<NoteTreeNode[]> {
  const entries = (await walk(vaultPath)).filter(({ path, isFolder }) => isFolder || path.endsWith('.md'));
  const details = await readEach(entries, async ({ path, isFolder }) =>
    isFolder ? {} : readDetails(vaultPath, path),
  );
  return assembleNoteTree(
    entries.map(({ path, isFolder }, index) => ({
      ...(isFolder ? { name: nameOf(path), path, type: 'folder', children: [] } : noteAt(path)),
      ...details[index],
    })),
  );
}

/** Reads notes from the disk, which may be newer than the index. Missing ones are left out. */
export async function readNotes(vaultPath: string, paths: string[]): Promise<NoteTreeNode[]> {
  const nodes = await readEach(paths, async (path) => ({
    ...noteAt(path),
    ...(await readDetails(vaultPath, path)),
  }));
  return nodes.filter((node) => node !== undefined);
}

/** Reads a slice of the notes from the disk, while there is no index. */
export async function readSlice(vaultPath: string, { after, count }: NoteSlice): Promise<NoteTreeNode[]> {
  // Compared by their bytes, as in the index, which may open between two slices.
  const start = Buffer.from(after);
  const paths = (await scanMarkdownFiles(vaultPath)).map((path) => Buffer.from(path));
  const behind = paths.filter((path) => path.compare(start) > 0).sort((a, b) => a.compare(b));
  const slice = behind.slice(0, count).map(String);
  const details = await readEach(slice, (path) => readDetails(vaultPath, path));
  return slice.map((path, index) => ({ ...noteAt(path), ...details[index] })); // an unreadable note has only its name
}

const noteAt = (path: string): NoteTreeNode => ({ name: nameOf(path), path, type: 'note' });

async function readDetails(vaultPath: string, path: string) {
  const file = join(vaultPath, path);
  const [text, { mtimeMs }] = await Promise.all([readNoteText(file), stat(file)]);
  return { mtime: mtimeMs, ...metadataOf(parseFrontmatter(text)) };
}
