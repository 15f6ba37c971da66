/*
 * Checks that changing a single note gives the same tree, order included, as building it from the
 * whole list.
 */
import { expect, test } from 'vitest';

import { assembleNoteTree, changeNote, findNode, nameOf } from './note-tree';
import type { NoteTreeNode } from './types/notes';

const note = (path: string, mtime: number): NoteTreeNode => ({
  name: nameOf(path),
  path,
  type: 'note',
  mtime,
});
/**
 * The top level becomes `b`, `b.md`, `a.md`: the folder first, then the notes with mtime 5 and 2.
 * Inside `b`, `y.md` (3) precedes `x.md` (1), so an edit that gives `x.md` mtime 4 must also move
 * it.
 */
const NOTES = [note('b/x.md', 1), note('b/y.md', 3), note('b/c/z.md', 1), note('a.md', 2), note('b.md', 5)];

test.each([
  ['an edit', note('b/x.md', 4)],
  ['a new note', note('b/new.md', 2)],
  ['a note in new folders', note('d/e/f.md', 1)],
  ['a note at the top', note('c.md', 3)],
])('%s changes the tree as if it were built anew', (_, changed) => {
  const others = NOTES.filter(({ path }) => path !== changed.path);
  const tree = changeNote(assembleNoteTree(NOTES), changed.path, changed);
  expect(tree).toEqual(assembleNoteTree([...others, changed]));
  expect(findNode(tree, changed.path)).toBe(changed);
  expect(changeNote(tree, changed.path)).toEqual(assembleNoteTree(others)); // with the folders that are left empty
});
