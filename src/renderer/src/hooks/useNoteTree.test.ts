/*
 * Runs the hook against a fake `window.api` and moves fake timers forward to see which paths it
 * shows. `beforeEach` renews the answers and the status, and the fake subscription keeps the
 * hook's listener in `report`, through which a test sends file events. The cache of the notes
 * shown last lives in the hook's module and outlasts a test, so a test that must begin without old
 * notes sets a `dbPath` of its own.
 */
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import type { NoteTreeNode, VaultFileEvent } from '../../../shared/types/notes';
import { useNoteTree } from './useNoteTree';

vi.useFakeTimers();

const note = (path: string): NoteTreeNode => ({ name: path, path, type: 'note' });
/**
 * The async variant also lets pending promises settle, so `wait(0)` is enough for a load that
 * needs no timer.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

const getNoteTree = vi.fn<(part: object) => Promise<NoteTreeNode[]>>();
const dbFullSync = vi.fn(async () => {});
let status: { dbPath: string; lastFullSync: string };
let report: (event: VaultFileEvent) => void;

beforeEach(() => {
  getNoteTree.mockReset().mockResolvedValue([note('a.md'), note('old.md')]);
  // A sync later than the start of the page counts as fresh, so the hook loads once and asks for
  // no full sync. A test changes this object to get another case.
  status = { dbPath: 'one.db', lastFullSync: '2100-01-01T00:00:00.000Z' };
  const onVaultFileEvent = (listener: typeof report) => {
    report = listener;
    return () => {};
  };
  const api = { getNoteTree, dbFullSync, dbGetStatus: async () => status, onVaultFileEvent };
  Object.assign(window, { api });
});

/** Opens the view; answers the paths that it shows. */
async function open() {
  const { result } = renderHook(useNoteTree);
  await wait(0);
  // Reads `result.current` at each call, so one `paths` serves for a whole test. Null, before
  // anything is loaded, comes out as undefined.
  return () => result.current?.map(({ path }) => path);
}

test('changed notes are fetched together, and a failure keeps the others', async () => {
  const paths = await open();
  expect(paths()).toEqual(['a.md', 'old.md']);
  getNoteTree.mockClear().mockResolvedValue([note('b.md')]);

  report({ type: 'move', path: 'b.md', oldPath: 'old.md', itemType: 'file' });
  await wait(300);
  // Restarts the delay of 400 ms although a picture is no note: the load is now due at 300 + 400 =
  // 700 ms, and the next wait ends at 699.
  report({ type: 'create', path: 'picture.png', itemType: 'file' });
  await wait(399);
  expect(getNoteTree).not.toHaveBeenCalled();
  await wait(1);
  // A move reports both of its paths, the new one first. The answer lacks `old.md`, which takes
  // that note out of the tree.
  expect(getNoteTree.mock.calls).toEqual([[{ paths: ['b.md', 'old.md'] }]]);
  expect(paths()).toEqual(['a.md', 'b.md']);

  // Only the next request fails. `a.md` then goes back among the changed paths and is asked for
  // again together with `b.md`, whose answer lacks it, so it disappears one change later.
  getNoteTree.mockRejectedValueOnce(new Error('Gone'));
  report({ type: 'delete', path: 'a.md', itemType: 'file' });
  await wait(400);
  expect(paths()).toEqual(['a.md', 'b.md']);
  report({ type: 'change', path: 'b.md', itemType: 'file' });
  await wait(400);
  expect(paths()).toEqual(['b.md']);
});

test('while it loads, the view shows the notes of the last time, unless they are of another vault', async () => {
  await open();
  // This promise never settles, so whatever the second opening shows must come from the cache.
  getNoteTree.mockReturnValue(new Promise(() => {}));
  expect((await open())()).toEqual(['a.md', 'old.md']);
  status.dbPath = 'another.db';
  expect((await open())()).toBeUndefined();
});

test('right after the start of the program, the notes are loaded again when the index is up to date', async () => {
  // Before the start of the page, so the hook loads, waits for a full sync and loads everything a
  // second time. The two answers below belong to these two loads.
  status.lastFullSync = '2026-01-01T00:00:00.000Z';
  getNoteTree.mockResolvedValueOnce([note('old.md')]).mockResolvedValueOnce([note('new.md')]);
  expect((await open())()).toEqual(['new.md']);
  expect(dbFullSync).toHaveBeenCalledOnce();
});

test('notes that cannot be loaded are reported, and not shown as an empty vault', async () => {
  // No notes were shown for this index; with `one.db` the cached ones would appear in place of
  // null.
  status.dbPath = 'broken.db';
  getNoteTree.mockRejectedValue(new Error('Gone'));
  const onFailure = vi.fn();
  const { result } = renderHook(() => useNoteTree(onFailure));
  await wait(0);
  expect(result.current).toBeNull();
  expect(onFailure).toHaveBeenCalled();
});

test('after many changes at once, the notes are loaded when the index has caught up', async () => {
  const paths = await open();
  // The full answer exists only once the sync has run. A load that did not wait for it would get
  // the empty list set below.
  dbFullSync.mockClear().mockImplementationOnce(async () => {
    getNoteTree.mockResolvedValue([note('all.md')]);
  });
  getNoteTree.mockResolvedValue([]);
  // 60 changes exceed the limit of 50, so the hook reloads everything instead of asking for single
  // paths. Each event restarts the same timer, which leaves one load for all of them.
  for (let count = 0; count < 60; count++) report({ type: 'create', path: `${count}.md`, itemType: 'file' });
  await wait(400);
  expect(paths()).toEqual(['all.md']);
});
