import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import type { NoteTreeNode, VaultFileEvent } from '../../../shared/types/notes';
import { useNoteTree } from './useNoteTree';

const note = (path: string): NoteTreeNode => ({ name: path, path, type: 'note' });

test('changes are fetched together, alone, and a failure keeps the notes', async () => {
  vi.useFakeTimers();
  let report = (_event: VaultFileEvent) => {};
  const getNoteTree = vi.fn(async (part?: object) =>
    part && 'paths' in part ? [note('b.md')] : [note('a.md'), note('old.md')],
  );
  const onVaultFileEvent = (listener: typeof report) => {
    report = listener;
    return () => {};
  };
  let dbPath = 'one.db';
  const dbGetStatus = async () => ({ dbPath });
  Object.assign(window, { api: { getNoteTree, onVaultFileEvent, dbGetStatus } });
  const { result, unmount } = renderHook(useNoteTree);
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const paths = () => result.current?.map(({ path }) => path);
  await wait(0);
  expect(paths()).toEqual(['a.md', 'old.md']);

  report({ type: 'move', path: 'b.md', oldPath: 'old.md', itemType: 'file' });
  await wait(300);
  report({ type: 'create', path: 'picture.png', itemType: 'file' });
  await wait(300);
  expect(getNoteTree).toHaveBeenCalledTimes(1);
  await wait(100);
  expect(getNoteTree.mock.calls.slice(1)).toEqual([[{ paths: ['b.md', 'old.md'] }]]);
  expect(paths()).toEqual(['a.md', 'b.md']);

  getNoteTree.mockRejectedValueOnce(new Error('Gone'));
  report({ type: 'delete', path: 'a.md', itemType: 'file' });
  await wait(400);
  expect(paths()).toEqual(['a.md', 'b.md']);
  report({ type: 'change', path: 'b.md', itemType: 'file' });
  await wait(400);
  expect(paths()).toEqual(['b.md']);

  // Opened again, the view shows the last notes while it loads, but not those of another vault.
  unmount();
  getNoteTree.mockImplementation(() => new Promise(() => {}));
  const again = renderHook(useNoteTree);
  await wait(0);
  expect(again.result.current).toEqual([note('b.md')]);
  dbPath = 'another.db';
  const other = renderHook(useNoteTree);
  await wait(0);
  expect(other.result.current).toBeNull();
});
