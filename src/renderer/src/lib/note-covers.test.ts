/*
 * Checks how the text of a cover is sorted into a kind and a target, and that notes are gathered
 * depth first.
 */
import { expect, test } from 'vitest';

import type { NoteTreeNode } from '../../../shared/types/notes';
import { collectNotesRecursive, resolveUrlOrPath } from './note-covers';

// A video id has 11 characters: `shorts/short` offers five, so that link stays an ordinary https
// image. The scheme is matched in any case, and plain http gives an empty target.
test.each([
  ['https://www.youtube.com/watch?v=dQw4w9WgXcQ&t=3', 'youtube', 'dQw4w9WgXcQ'],
  ['HTTPS://youtu.be/a_b-c123456', 'youtube', 'a_b-c123456'],
  ['https://youtube.com/shorts/short', 'https', 'https://youtube.com/shorts/short'],
  ['https://example.org/cover.png', 'https', 'https://example.org/cover.png'],
  ['http://example.org/cover.png', 'none', ''],
  ['assets/cover.png', 'local', 'assets/cover.png'],
])('the cover %j is of kind %j', (text, kind, target) => {
  expect(resolveUrlOrPath(text)).toEqual({ kind, target });
});

test('notes are collected at any depth, in the order of the tree', () => {
  const note = (name: string): NoteTreeNode => ({ name, path: name, type: 'note' });
  const folder = (name: string, children?: NoteTreeNode[]): NoteTreeNode => ({
    name,
    path: name,
    type: 'folder',
    children,
  });
  // `empty` has no `children` at all, which must count as an empty list.
  const tree = folder('root', [note('a'), folder('b', [note('c'), folder('empty')]), note('d')]);
  expect(collectNotesRecursive(tree).map(({ name }) => name)).toEqual(['a', 'c', 'd']);
});
