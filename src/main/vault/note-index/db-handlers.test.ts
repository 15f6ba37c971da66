/*
 * Sends requests through the registered handlers as a window would, against real vault folders and
 * index files. The tests share the current vault and the open index, so their order counts: each
 * leaves its vault set, and a later one closes the index before it sets another.
 */
import { cpSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import type { DesktopWindow } from '../../../platform/desktop/types';
import type { RequestChannel } from '../../../shared/channel';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import { answerRequest } from '../../ipc/handle';
import { setVaultPath } from '../current-vault';
import { loadInboxFiles } from '../notes/note-files';
import { closeVaultIndexer } from '../open-index';
import { registerDbHandlers } from './db-handlers';
import { registerQuickOpenHandlers } from './quick-open';

registerDbHandlers();
registerQuickOpenHandlers(() => 'Memory');
afterAll(closeVaultIndexer);

/**
 * The window is an empty object, which is enough only for handlers that do not use it. The
 * channel's type ties the arguments to the answer.
 */
const ask = <Args extends unknown[], Answer>(channel: RequestChannel<Args, Answer>, ...args: Args) =>
  answerRequest({} as DesktopWindow, channel, args) as Promise<Answer>;

// Has to stay first, because no later test unsets the vault. Queries and syncs reject, whereas
// search and status give an ordinary answer.
test('without a vault there is no index, and the windows are told so', async () => {
  await expect(ask(IPC_CHANNELS.DB_QUERY, 'SELECT 1')).rejects.toThrow('Database not initialized');
  await expect(ask(IPC_CHANNELS.DB_FULL_SYNC)).rejects.toThrow('Database not initialized');
  expect(await ask(IPC_CHANNELS.SEARCH_BUILD_INDEX)).toBe(false);
  expect(await ask(IPC_CHANNELS.SEARCH_QUERY, 'a')).toEqual([]);
  expect(await ask(IPC_CHANNELS.DB_GET_STATUS)).toEqual({
    ready: false,
    noteCount: 0,
    lastFullSync: null,
    dbPath: null,
    initError: null,
  });
});

test('asking for the status opens the index, which then answers', async () => {
  const vault = makeVault({ 'a.md': '', 'Folder/b.md': '' });
  setVaultPath(vault);
  // Nothing has opened the index before this call, and both notes are already counted, so the
  // answer waits for the first sync.
  expect(await ask(IPC_CHANNELS.DB_GET_STATUS)).toEqual({
    ready: true,
    noteCount: 2,
    lastFullSync: expect.any(String),
    dbPath: join(vault, '.marigrove', 'analytics.db'),
    initError: null,
  });
  // better-sqlite3 refuses to bind a boolean, so true arrives as the text "true"; undefined
  // becomes null.
  expect(
    await ask(IPC_CHANNELS.DB_QUERY, 'SELECT ? AS a, ? AS b, ? AS c, ? AS d', [true, undefined, 1.5, "'"]),
  ).toEqual({
    columns: ['a', 'b', 'c', 'd'],
    rows: [{ a: 'true', b: null, c: 1.5, d: "'" }],
    rowCount: 1,
  });
  // Without rows the answer has no column names either, although the statement selects one.
  expect(await ask(IPC_CHANNELS.DB_QUERY, 'SELECT path FROM notes WHERE 0')).toEqual({
    columns: [],
    rows: [],
    rowCount: 0,
  });
  expect(await ask(IPC_CHANNELS.SEARCH_QUERY, 'b')).toEqual([
    { path: 'Folder/b.md', name: 'b', snippet: '' },
  ]);
  await ask(IPC_CHANNELS.DB_FULL_SYNC);
});

test.each([
  ['with', false],
  ['without', true],
])('after a backup was restored %s its index, the windows get its notes', async (_, isIndexGone) => {
  const vault = makeVault({ 'old.md': '' });
  await closeVaultIndexer();
  setVaultPath(vault);
  await ask(IPC_CHANNELS.DB_GET_STATUS);
  // Closed, so that the copy is taken from an index file that is not in use.
  await closeVaultIndexer();
  const backup = makeVault();
  cpSync(vault, backup, { recursive: true });
  // Opens the index again: the folder must be exchanged while the program holds the old database
  // open.
  await ask(IPC_CHANNELS.DB_GET_STATUS);

  // The copied index still lists "old.md", so only a new sync can lead to "restored.md".
  renameSync(join(backup, 'old.md'), join(backup, 'restored.md'));
  if (isIndexGone) rmSync(join(backup, '.marigrove'), { recursive: true });
  renameSync(vault, `${vault}-broken`);
  renameSync(backup, vault);
  // Asked together, so neither request can count on the other having finished reopening the index.
  const [found, { rows }] = await Promise.all([
    ask(IPC_CHANNELS.SEARCH_QUERY, ''),
    ask(IPC_CHANNELS.DB_QUERY, 'SELECT path FROM notes'),
  ]);
  rmSync(`${vault}-broken`, { recursive: true });
  expect([found.map(({ path }) => path), rows]).toEqual([['restored.md'], [{ path: 'restored.md' }]]);
});

test('an open index does not hide that the disk of the vault was removed', async () => {
  const vault = makeVault({ 'a.md': '' });
  await closeVaultIndexer();
  setVaultPath(vault);
  expect(await ask(IPC_CHANNELS.DB_GET_STATUS)).toMatchObject({ ready: true, initError: null });
  renameSync(vault, `${vault}-removed`);
  const { initError } = await ask(IPC_CHANNELS.DB_GET_STATUS);
  await expect(loadInboxFiles('Inbox')).rejects.toThrow('cannot be found'); // an empty list would mean that all is done
  // The folder returns before the stored answer is checked, so the last request can show that the
  // error does not persist.
  renameSync(`${vault}-removed`, vault);
  expect(initError).toMatch('cannot be found');
  expect(await ask(IPC_CHANNELS.DB_GET_STATUS)).toMatchObject({ noteCount: 1, initError: null });
});
