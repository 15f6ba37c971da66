/*
 * Runs the real watchers on temporary folders and checks which changes reach the note index and
 * the window. Most tests open a vault with `openVault`, whose watcher feeds both; a few call
 * `watchFolder` or `startWatching` directly. The fake window records what it is told in `sent`,
 * which the tests share and which is emptied after each of them. The watchers run in worker
 * threads and report late, so results are polled for, and many tests first wait until the watcher
 * shows that it is running.
 */
import { randomUUID } from 'node:crypto';
import { renameSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { afterEach, expect, onTestFinished, test, vi } from 'vitest';

import { makeVault, putFiles } from '../../../../tests/support/make-vault';
import type { DesktopWindow } from '../../../platform/desktop/types';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import { answerRequest } from '../../ipc/handle';
import { setMainWindow } from '../../ipc/main-window';
import { setVaultPath } from '../current-vault';
import { registerFileHandlers } from '../file-handlers';
import { registerDbHandlers } from '../note-index/db-handlers';
import { followVault, getIndexer, getIndexError, refreshIndex } from '../open-index';
import { createVaultServices } from '../vault-services';
import { startWatching, stopInboxWatching } from './inbox-watcher';
import { watchFolder } from './watch-folder';

/**
 * Holds "type path" for a vault event, such as "delete old.md", and the bare channel name for a
 * message without an event, such as "fs:inbox-changed". It is emptied in place, because the fake
 * window keeps pushing to this same array.
 */
const sent: string[] = [];
const window = {
  send: (channel: string, event?: { type: string; path: string }) =>
    void sent.push(event ? `${event.type} ${event.path}` : channel),
} as Partial<DesktopWindow> as DesktopWindow;
setMainWindow(window);

// The vault is closed before the list is emptied, so that an event sent during closing cannot show
// up in the next test. `closeVault` is declared further down, which works because this callback
// runs only after the whole module has been evaluated.
afterEach(async () => {
  await closeVault();
  sent.length = 0;
});

const { open: openVault, close: closeVault } = createVaultServices([followVault]);

/**
 * Gives an empty list while there is no indexer, so it can be polled at any time. In the expected
 * lists capitals come first: "New folder" stands before "early.md".
 */
const indexed = async () =>
  ((await getIndexer()?.query('SELECT path FROM notes ORDER BY path')) ?? []).map(({ path }) => path);

test('whatever changes in the vault reaches the index and the window', async () => {
  const home = makeVault({ '.hidden/vault/old.md': 'Old' });
  const vault = join(home, '.hidden/vault'); // a hidden parent folder does not matter
  const elsewhere = makeVault({ 'other.md': '' });
  symlinkSync(elsewhere, join(vault, 'linked'));
  // The vault is opened through this link, so paths must still come out relative to the vault
  // although its own path is a link.
  symlinkSync(vault, join(home, 'way in'));
  await openVault(join(home, 'way in'));
  putFiles(vault, { 'early.md': '' }); // perhaps before the watcher is ready
  await expect.poll(indexed).toEqual(['early.md', 'old.md']);

  // Only `note.md` may enter the index. The picture and the new folders are reported to the window
  // alone, while the hidden folder, `node_modules` and the half-written `.tmp` file must leave no
  // trace in either.
  putFiles(vault, {
    'New folder/deep/note.md': '',
    '.obsidian/x.md': '',
    'node_modules/y.md': '',
    'pic.png': '',
    [`pic.png.${randomUUID()}.tmp`]: 'Half a picture',
  });
  putFiles(elsewhere, { 'other.md': 'Changed' }); // behind a symbolic link, so it is ignored
  await expect.poll(indexed).toEqual(['New folder/deep/note.md', 'early.md', 'old.md']);
  rmSync(join(vault, 'old.md'));
  await expect.poll(indexed).toEqual(['New folder/deep/note.md', 'early.md']);
  await expect.poll(() => sent).toContain('delete old.md');
  // A moved file that is not a note is remembered in the index through `addMove`, which is called
  // before the move is broadcast. That is why the index is asked only after the message has
  // arrived.
  renameSync(join(vault, 'pic.png'), join(vault, 'New folder/pic.png'));
  await expect.poll(() => sent).toContain('move New folder/pic.png');
  expect(await getIndexer()?.findMovedNote('pic.png')).toBe('New folder/pic.png');
  // Whether `early.md` causes an event depends on whether the watcher was ready in time; the sync
  // after the first scan indexes it either way. The list below is complete, so it also proves that
  // the ignored files and the one behind the link were not reported.
  const told = sent.filter((event) => !event.endsWith('early.md'));
  expect(told.toSorted()).toEqual([
    'create New folder',
    'create New folder/deep',
    'create New folder/deep/note.md',
    'create pic.png',
    'delete old.md',
    'move New folder/pic.png',
  ]);
});

test('a word that another program replaces in a thousand notes is soon reported', async () => {
  const names = Array.from({ length: 1000 }, (_, number) => `${number}.md`);
  const folder = makeVault(Object.fromEntries(names.map((name) => [name, 'tea'])));
  const changed = new Set<string>();
  let isReady = false;
  const stop = watchFolder({ folder, isShallow: false }, (event) => {
    if ('isReady' in event) isReady = true;
    if ('change' in event) changed.add(event.change.path);
  });
  // This watcher does not belong to an open vault, so `closeVault` would leave it running.
  onTestFinished(stop);
  await expect.poll(() => isReady).toBe(true);
  // Replaces each note by renaming a new file over it: `sed12` becomes `12.md`. The loop never
  // yields, so the reports of the worker are handled only after all thousand renames.
  for (const name of names) {
    putFiles(folder, { [`sed${name.slice(0, -3)}`]: 'coffee' });
    renameSync(join(folder, `sed${name.slice(0, -3)}`), join(folder, name));
  }
  // The set counts a note once even if it is reported twice. Were the temporary names reported
  // too, the size could run past 1000.
  await expect.poll(() => changed.size, { timeout: 15_000 }).toBe(1000);
});

test('a folder that is deleted and made anew is followed again', async () => {
  const folder = makeVault({ 'Notes/a.md': '' });
  const changed: string[] = [];
  let isReady = false;
  const stop = watchFolder({ folder, isShallow: false }, (event) => {
    if ('isReady' in event) isReady = true;
    if ('change' in event) changed.push(event.change.path);
  });
  onTestFinished(stop);
  await expect.poll(() => isReady).toBe(true);
  rmSync(folder, { recursive: true });
  // Leaves the folder missing for a while, so that the watcher has time to notice the loss before
  // the folder returns.
  await sleep(500);
  putFiles(folder, { 'Notes/b.md': '' });
  // `watchFolder` reports absolute paths; `startVaultWatching` is what makes them relative.
  await expect.poll(() => changed).toContain(join(folder, 'Notes/b.md'));
});

test('as soon as another vault is chosen, events of the old one are ignored', async () => {
  const old = makeVault({ 'seen.md': '' });
  await openVault(old);
  await expect.poll(() => reportsChange(old, 'seen.md'), { interval: 1000 }).toBe(true);

  const chosen = makeVault();
  // Deliberately not awaited: `late.md` has to be written while the change of vault is still under
  // way.
  const opened = openVault(chosen);
  putFiles(old, { 'late.md': '' });
  await opened;
  await expect.poll(() => reportsChange(chosen, 'own.md'), { interval: 1000 }).toBe(true);
  // By now an event of the new vault has arrived, so one for `late.md` has had time to come
  // through as well.
  expect(sent.join()).not.toContain('late.md');
  expect(await indexed()).toEqual(['own.md']);
});

test('the notes of a vault whose folder disappears do not count as deleted', async () => {
  const vault = makeVault({ 'a.md': '', 'Folder/b.md': '' });
  await openVault(vault);
  await expect.poll(() => reportsChange(vault, 'seen.md'), { interval: 1000 }).toBe(true);
  renameSync(vault, `${vault}-elsewhere`);
  symlinkSync(`${vault}-elsewhere`, `${vault}-link`); // beside the vault, so it is no change in it
  // An absence cannot be polled for, so this gives wrong events time to arrive.
  await sleep(1000);
  expect(sent.join()).not.toMatch(/delete|link/);
  // The sync has to fail here. If it took the missing folder for an empty one, it would remove all
  // notes; instead three remain: `a.md`, `Folder/b.md` and the `seen.md` written while waiting.
  await expect(getIndexer()?.fullSync()).rejects.toThrow('cannot be found');
  expect(getIndexer()?.getStatus().noteCount).toBe(3);
});

/**
 * A new watcher is not ready at once, so the file is written again until an event arrives. Events are debounced, so the
 * polling interval has to be long enough.
 */
function reportsChange(vault: string, path: string): boolean {
  // The event for this write comes later, so a following poll finds it. All of `sent` is searched,
  // so waiting for a second watcher in the same test takes a new file name.
  putFiles(vault, { [path]: '' });
  return sent.some((event) => event.endsWith(path));
}

test('the window hears of the inbox and of nothing else, even when the inbox is made later', async () => {
  const vault = makeVault({ 'Notes/a.md': '' });
  // Sets only the path, without opening the vault, so no vault watcher adds events of its own to
  // `sent`.
  setVaultPath(vault);
  expect(() => startWatching(window, '../elsewhere')).toThrow('Path outside vault');
  startWatching(window, 'New/Inbox');
  onTestFinished(stopInboxWatching);
  // Removes and remakes the whole chain of folders on each poll, so that the inbox appears anew
  // until the watcher notices. `force` covers the first round, when there is nothing to remove.
  const makeInbox = () => {
    rmSync(join(vault, 'New'), { recursive: true, force: true });
    putFiles(vault, { 'Notes/b.md': '', 'New/Inbox/first.md': '' });
    return sent;
  };
  await expect.poll(makeInbox, { interval: 500 }).toContain('fs:inbox-changed');
  for (const name of ['second', 'third']) {
    // Lets late messages about the previous file arrive before the list is emptied; otherwise they
    // could pass for news of the next one.
    await sleep(500);
    sent.length = 0;
    putFiles(vault, { 'Notes/c.md': '', [`New/Inbox/${name}.md`]: '' });
    await expect.poll(() => sent).toContain('fs:inbox-changed');
  }
  expect(new Set(sent)).toEqual(new Set(['fs:inbox-changed']));
});

test('the window hears of a note that comes while the watcher of the inbox is starting', async () => {
  const vault = makeVault({ 'Inbox/a.md': '' });
  setVaultPath(vault);
  startWatching(window, 'Inbox');
  onTestFinished(stopInboxWatching);
  // Written once and without waiting, unlike in the other tests, since a retry would hide a note
  // lost during the start.
  putFiles(vault, { 'Inbox/b.md': '' });
  await expect.poll(() => sent).toContain('fs:inbox-changed');
});

test('the vault is still followed after the inbox has been left', async () => {
  registerFileHandlers({ openPath: async () => {}, showItemInFolder: async () => {}, getIndexer });
  const vault = makeVault();
  await openVault(vault);
  await expect.poll(() => reportsChange(vault, 'seen.md'), { interval: 1000 }).toBe(true);
  await answerRequest(window, IPC_CHANNELS.WATCH_INBOX, ['Inbox']);
  await answerRequest(window, IPC_CHANNELS.UNWATCH_INBOX, []);
  putFiles(vault, { 'Inbox/new.md': '' });
  await expect.poll(() => sent).toContain('create Inbox/new.md');
  expect(sent).not.toContain('fs:inbox-changed');
});

test('the inbox is still followed when its vault was opened again', async () => {
  const vault = makeVault({ 'Inbox/a.md': '' });
  await openVault(vault);
  startWatching(window, 'Inbox');
  onTestFinished(stopInboxWatching);
  // Opening the vault again restarts its watcher, and `startVaultWatching` then calls
  // `watchInboxAgain`. Without that the inbox would fall silent here.
  await openVault(vault);
  await expect.poll(() => reportsChange(vault, 'seen.md'), { interval: 1000 }).toBe(true);
  sent.length = 0;
  putFiles(vault, { 'Inbox/new.md': '' });
  await expect.poll(() => sent).toContain('fs:inbox-changed');
});

// On Windows a backslash separates folders, so no file can have this name there. Elsewhere it is
// an ordinary character and must not be turned into a slash.
test.runIf(process.platform !== 'win32')('a note with a backslash in its name is indexed', async () => {
  const vault = makeVault();
  await openVault(vault);
  await expect.poll(() => reportsChange(vault, 'seen.md'), { interval: 1000 }).toBe(true);
  putFiles(vault, { 'Tea\\Coffee.md': '' });
  await expect.poll(indexed).toEqual(['Tea\\Coffee.md', 'seen.md']);
});

test('a vault whose disk was away is followed again', async () => {
  const vault = makeVault({ 'a.md': '' });
  await openVault(vault);
  await expect.poll(() => reportsChange(vault, 'seen.md'), { interval: 1000 }).toBe(true);
  startWatching(window, 'Inbox');
  // The watchers still hold the renamed folder while a different one now stands at the same path.
  // `refreshIndex` has to move both the index and the watchers to the new one, so `a.md` and
  // `seen.md` drop out.
  renameSync(vault, `${vault}-unplugged`);
  putFiles(vault, { '.marigrove/analytics.db': '', 'b.md': '' }); // as the disk is when it comes back: other inodes
  await refreshIndex();
  expect(await indexed()).toEqual(['b.md']);
  // `seen.md` would match the event from before the disk went away, hence another name.
  await expect.poll(() => reportsChange(vault, 'c.md'), { interval: 1000 }).toBe(true);
  sent.length = 0;
  putFiles(vault, { 'Inbox/new.md': '' });
  await expect.poll(() => sent).toContain('fs:inbox-changed');
});

test('a vault whose disk comes later than the program is followed as soon as the window asks for it', async () => {
  registerDbHandlers();
  // This folder does not exist yet. Opening it does not throw; the error is kept for
  // `getIndexError`.
  const vault = join(makeVault(), 'disk');
  await openVault(vault);
  await vi.waitFor(() => expect(getIndexError()).toContain('cannot be found'));
  putFiles(vault, { 'a.md': '' });
  // The request itself brings the index to life, as nothing else here tries again, and its answer
  // already counts the new note.
  expect(await answerRequest(window, IPC_CHANNELS.DB_GET_STATUS, [])).toMatchObject({ noteCount: 1 });
  await expect.poll(() => reportsChange(vault, 'seen.md'), { interval: 1000 }).toBe(true);
  expect(await indexed()).toEqual(['a.md', 'seen.md']);
});
