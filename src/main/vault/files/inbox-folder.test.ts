/*
 * Checks that different spellings of an inbox folder lead to one path relative to the vault, and
 * that folders elsewhere are refused.
 */
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { inboxFolderOf } from './inbox-folder';

const vault = makeVault();

// `undefined` marks an entry that has to throw. "/Inbox" counts as a folder of the vault, while
// the one in the home folder does not, because its parent exists on the disk.
test.each([
  [' Inbox ', 'Inbox'],
  ['/Inbox', 'Inbox'],
  ['Areas/Inbox//', 'Areas/Inbox'],
  ['/Areas/Inbox/', 'Areas/Inbox'],
  [join(vault, 'Areas/Inbox'), 'Areas/Inbox'],
  [vault, ''],
  ['', ''],
  ['../Inbox', undefined],
  [join(dirname(vault), 'Inbox'), undefined],
  [join(homedir(), 'Inbox'), undefined],
  ['~/Inbox', undefined],
])('the inbox folder %j is %j in the vault', (entered, folder) => {
  if (folder === undefined) expect(() => inboxFolderOf(entered, vault)).toThrow('Path outside vault');
  else expect(inboxFolderOf(entered, vault)).toBe(folder);
});
