/*
 * Drives the hook the way the app does: a file event arrives first, then a rerender passes the
 * tree that results from it. The stubbed `api` captures the listeners, so each test sends events
 * itself and can check the chosen path between an event and its tree. The first test covers moves,
 * with a folder and a note chosen at once; the second covers a rename that arrives as a create and
 * a delete.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { assembleNoteTree } from '../../../shared/note-tree';
import type { VaultFileEvent } from '../../../shared/types/notes';
import { useChosenPath } from './useChosenPath';

const treeOf = (...paths: string[]) =>
  assembleNoteTree(paths.map((path) => ({ name: path, path, type: 'note' as const })));

test('a chosen folder and its note are followed when it is renamed, and not when a single note leaves it', () => {
  // A set, because two instances of the hook subscribe and each must hear every event.
  const listeners = new Set<(event: VaultFileEvent) => void>();
  vi.stubGlobal('api', { onVaultFileEvent: (listener: () => void) => void listeners.add(listener) });
  const move = (oldPath: string, path: string) =>
    act(() => listeners.forEach((tell) => tell({ type: 'move', path, oldPath, itemType: 'file' })));
  const { result, rerender } = renderHook(
    ({ tree }) => {
      const [folder, chooseFolder] = useChosenPath(tree);
      const [note, chooseNote] = useChosenPath(tree);
      return { chosen: [folder, note], chooseFolder, chooseNote };
    },
    { initialProps: { tree: treeOf('A/a.md', 'A/b.md', 'A/c.md', 'B/x.md') } },
  );
  act(() => {
    result.current.chooseFolder('A');
    result.current.chooseNote('A/b.md');
  });

  // This move suggests `B` as the new place of the folder: `/a.md` is cut from the end of
  // `B/a.md`. The next tree still has `A`, so the suggestion has no effect.
  move('A/a.md', 'B/a.md');
  rerender({ tree: treeOf('A/b.md', 'A/c.md', 'B/a.md', 'B/x.md') });
  expect(result.current.chosen).toEqual(['A', 'A/b.md']);

  move('A/b.md', 'New/b.md');
  move('A/c.md', 'New/c.md');
  expect(result.current.chosen).toEqual(['A', 'A/b.md']); // until the tree has changed, too
  rerender({ tree: treeOf('New/b.md', 'New/c.md', 'B/a.md', 'B/x.md') });
  expect(result.current.chosen).toEqual(['New', 'New/b.md']);

  move('New/c.md', 'B/c.md');
  rerender({ tree: treeOf('New/b.md', 'B/a.md', 'B/c.md', 'B/x.md') });
  expect(result.current.chosen).toEqual(['New', 'New/b.md']);

  // The move of `New/c.md` left `B` as the suggested place of the folder. This tree has neither
  // `New` nor `B`, so the last known path stays.
  rerender({ tree: treeOf('C/x.md') }); // both folders were deleted
  expect(result.current.chosen).toEqual(['New', 'New/b.md']);
});

test('a chosen note that gets another name in its folder is followed, and a deleted one is not replaced', async () => {
  let tell: (event: VaultFileEvent) => void = () => {};
  const noteOf = (name: string) => ({ name, path: `A/${name}`, type: 'note' as const });
  vi.stubGlobal('api', { onVaultFileEvent: (listener: typeof tell) => void (tell = listener) });
  // Stands in for the lookup that the hook starts after a delete; only the old note has a
  // successor.
  window.internal.findMovedNote = async (path) => (path === 'A/old.md' ? 'A/new.md' : null);
  // The async `act` also waits for the promise of `findMovedNote`, whose answer must be in the
  // state before the next tree comes.
  const send = (type: VaultFileEvent['type'], path: string) =>
    act(async () => tell({ type, path, itemType: 'file' }));
  const { result, rerender } = renderHook(({ tree }) => useChosenPath(tree), {
    initialProps: { tree: assembleNoteTree([noteOf('old.md')]) },
  });
  act(() => result.current[1]('A/old.md'));

  await send('create', 'A/new.md');
  await send('delete', 'A/old.md');
  rerender({ tree: assembleNoteTree([noteOf('new.md'), noteOf('other.md')]) });
  expect(result.current[0]).toBe('A/new.md');

  await send('delete', 'A/new.md');
  rerender({ tree: assembleNoteTree([noteOf('other.md')]) });
  expect(result.current[0]).toBe('A/new.md'); // no longer in the tree, so the preview is empty
});
