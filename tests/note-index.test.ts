/*
 * Checks the index of the notes from its first sync onwards: search by name, links, full text,
 * changes on the disk and a captured page. The steps build on one vault, and those after the first
 * sync also need the file watcher to be running.
 */
import { renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startApp } from './support/app';
import { makeVault, putFiles } from './support/make-vault';
import { playServer } from './support/played-server';

test('a window finds notes, hears of changes on disk and captures a page', async () => {
  const vault = makeVault({
    'Garden/plan.md': '---\ntags: [home]\n---\n今天整理花园计划。',
    'old.md': 'Old',
  });
  const app = await startApp({ vault });
  await expect.poll(async () => (await app.api('dbGetStatus')).lastFullSync).toBeTruthy();

  const names = async (query: string) => (await app.api('searchQuery', query)).map(({ name }) => name);
  // The letters match across the path: g from Garden, then plan.
  expect(await names('gplan')).toEqual(['plan']);
  expect(await app.api('resolveNotePath', 'Plan#today')).toBe('Garden/plan.md');
  // The word stands inside a Chinese sentence without blanks, so the index has to split such text
  // to find it.
  const search = "SELECT path FROM notes_fts WHERE notes_fts MATCH '花园'";
  expect((await app.api('dbQuery', search)).rows).toEqual([{ path: 'Garden/plan.md' }]);

  // The file watcher starts a moment after the first sync.
  await expect
    .poll(
      () => {
        // Writes anew each second, with other content, until an event arrives; a single write
        // could come before the watcher.
        putFiles(vault, { 'probe.md': `${Date.now()}` });
        return app.events('onVaultFileEvent');
      },
      { interval: 1000 },
    )
    .not.toEqual([]);
  rmSync(join(vault, 'old.md'));
  renameSync(join(vault, 'Garden/plan.md'), join(vault, 'Garden/dream.md'));
  await expect.poll(() => names('')).toEqual(['probe', 'dream']);
  await expect
    .poll(() => app.events('onVaultFileEvent'))
    .toContainEqual({ type: 'delete', path: 'old.md', itemType: 'file' });

  const page = {
    type: 'text/html',
    body: `<title>Beans</title><article><p>${'Beans like the sun. '.repeat(30)}</p></article>`,
  };
  const captured = await app.api('captureUrl', (await playServer(page)).address);
  // The title of the page becomes the name of the note.
  expect(captured.path).toBe('Inbox/Beans.md');
  await expect.poll(() => names('beans')).toEqual(['Beans']);
});
