import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { assembleNoteTree } from '../../../shared/note-tree';
import type { VaultFileEvent } from '../../../shared/types/notes';
import { useChosenPath } from './useChosenPath';

const treeOf = (...paths: string[]) =>
  assembleNoteTree(paths.map((path) => ({ name: path, path, type: 'note' as const })));

test('a chosen folder and its note are followed when it is renamed, and not when a single note leaves it', () => {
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
});
