/*
 * Runs takeOwnChange on a real store opened over a made vault, once for a text just written and
 * once for a deletion told late. The steps run inside snapshot.change, and the outcome is read
 * from the backups or the disk.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { backUpLost } from './back-up-lost';
import { openStore } from './snapshot-store';
import { takeOwnChange } from './take-own-change';

test('a text that the program has written is kept also when a command empties the file before its state is known', async () => {
  const vault = makeVault({ 'a.md': '' });
  const snapshot = openStore(vault, makeVault());
  // The told state gives size 0 while the text has 12 bytes, so the entry is stored as "0:12:0:",
  // not with the told state.
  const change = { text: 'Train at ten', after: '1:0:0' };
  await snapshot.change(async () => takeOwnChange(snapshot, 'a.md', change));
  const { backups } = await snapshot.change(async () => {
    snapshot.take('a.md');
    return backUpLost(snapshot, ['a.md']);
  });
  expect(backups).toMatchObject([{ bytes: 12 }]);
});

test('a list that was deleted and written anew before the deletion is told stays', async () => {
  const list = '.marigrove/folders.json';
  const vault = makeVault({ [list]: '{}' });
  const snapshot = openStore(vault, makeVault());
  await snapshot.change(async () => {
    snapshot.take(list);
    takeOwnChange(snapshot, list, {});
  });
  expect(existsSync(join(vault, list))).toBe(true);
});
