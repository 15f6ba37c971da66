/*
 * Tests the watchers with real folders, links and worker threads, from a change on disk to the
 * note index and the window. A fake window collects what it is sent, and the vault is opened and
 * closed through the same lifecycle that createVaultServices gives the program. Since real
 * watchers report after an unknown delay, the tests poll for what must arrive, and look for what
 * must not arrive only after something later has been seen or enough time has passed.
 */
import { randomUUID } from 'node:crypto';
import { renameSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { afterEach, expect, onTestFinished, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import type { DesktopWindow } from '../../platform/desktop/types';
import { setMainWindow } from '../ipc/main-window';
import { setVaultPath } from './file-service';
import { followVault } from './follow-vault';
import { startWatching } from './inbox-watcher';
import { getIndexer } from './note-index';
import { createVaultServices } from './vault-services';
import { stopWatching } from './vault-watcher';

const sent: string[] = [];
const window = {
  // Vault events are noted as "type path"; the inbox message carries no event, so its channel name
  // is noted instead.
  send: (channel: string, event?: { type: string; path: string }) =>
    void sent.push(event ? `${event.type} ${event.path}` : channel),
} as Partial<DesktopWindow> as DesktopWindow;
setMainWindow(window);

afterEach(async () => {
  // The vault is closed before the list is emptied, so that nothing sent during the closing is
  // left for the next test.
  await closeVault();
  sent.length = 0;
});

const { open: openVault, close: closeVault } = createVaultServices([followVault]);

const indexed = async () =>
  ((await getIndexer()?.query('SELECT path FROM notes ORDER BY path')) ?? []).map(({ path }) => path);

test('whatever changes in the vault reaches the index and the window', async () => {
  const home = makeVault({ '.hidden/vault/old.md': 'Old' });
  const vault = join(home, '.hidden/vault'); // only what lies below the vault can be hidden
  const elsewhere = makeVault({ 'other.md': '' });
  symlinkSync(elsewhere, join(vault, 'linked'));
  symlinkSync(vault, join(home, 'way in'));
  await openVault(join(home, 'way in'));
  putFiles(vault, { 'early.md': '' }); // perhaps before the watcher has seen the whole vault
  await expect.poll(indexed).toEqual(['early.md', 'old.md']);

  putFiles(vault, {
    'New folder/deep/note.md': '',
    '.obsidian/x.md': '',
    'node_modules/y.md': '',
    'pic.png': '',
    [`pic.png.${randomUUID()}.tmp`]: 'Half a picture',
  });
  putFiles(elsewhere, { 'other.md': 'Changed' }); // no sync would find it again
  await expect.poll(indexed).toEqual(['New folder/deep/note.md', 'early.md', 'old.md']);
  rmSync(join(vault, 'old.md'));
  await expect.poll(indexed).toEqual(['New folder/deep/note.md', 'early.md']);
  await expect.poll(() => sent).toContain('delete old.md');
  // Whether early.md is told depends on whether the watcher was ready before it was written, so it
  // is left out. The rest is sorted, as the order of arrival is not fixed.
  const told = sent.filter((event) => !event.endsWith('early.md'));
  expect(told.toSorted()).toEqual([
    'create New folder',
    'create New folder/deep',
    'create New folder/deep/note.md',
    'create pic.png',
    'delete old.md',
  ]);
});

test('from the moment another vault is chosen, the old one is heard no more', async () => {
  const old = makeVault({ 'seen.md': '' });
  await openVault(old);
  // Each poll writes the file again. The interval of 1000 ms leaves room for the 300 ms a file
  // must stay unchanged and the 300 ms for which changes are held back; quick polls could put off
  // the event again and again.
  await expect.poll(() => tellsOf(old, 'seen.md'), { interval: 1000 }).toBe(true);

  const chosen = makeVault();
  const opened = openVault(chosen);
  // The call above has already told the old vault's service to stop, though the new vault is not
  // open yet. This note falls into that gap.
  putFiles(old, { 'late.md': '' });
  await opened;
  await expect.poll(() => tellsOf(chosen, 'own.md'), { interval: 1000 }).toBe(true);
  expect(sent.join()).not.toContain('late.md');
  expect(await indexed()).toEqual(['own.md']);
});

test('a vault that is taken away as a whole has lost no notes', async () => {
  const vault = makeVault({ 'a.md': '', 'Folder/b.md': '' });
  await openVault(vault);
  await expect.poll(() => tellsOf(vault, 'seen.md'), { interval: 1000 }).toBe(true);
  renameSync(vault, `${vault}-elsewhere`);
  // Longer than a deletion is held back as a possible move, so a wrongly reported one would have
  // been sent by now.
  await sleep(1000);
  expect(sent.join()).not.toContain('delete');
  await expect(getIndexer()?.fullSync()).rejects.toThrow('cannot be found');
  // These are a.md, Folder/b.md and seen.md: the failed sync must leave the index as it was.
  expect(getIndexer()?.getStatus().noteCount).toBe(3);
});

/** A new watcher needs a moment, so the file is written again until it is noticed; it is told once it is left alone. */
function tellsOf(vault: string, path: string): boolean {
  putFiles(vault, { [path]: '' });
  return sent.some((event) => event.endsWith(path));
}

test('the window hears of the inbox and of nothing else, even when the inbox is made later', async () => {
  const vault = makeVault({ 'Notes/a.md': '' });
  setVaultPath(vault);
  expect(() => startWatching(window, '../elsewhere')).toThrow('Path outside vault');
  startWatching(window, 'Inbox');
  onTestFinished(stopWatching);
  await expect
    .poll(() => {
      // Every round makes the inbox anew and deletes it again, since one attempt could come before
      // the watcher is ready. The note beside it must stay unheard.
      putFiles(vault, { 'Notes/b.md': '', [`Inbox/${sent.length}.md`]: '' });
      rmSync(join(vault, 'Inbox'), { recursive: true });
      return sent;
    })
    .toContain('fs:inbox-changed');
  expect(new Set(sent)).toEqual(new Set(['fs:inbox-changed']));
});
