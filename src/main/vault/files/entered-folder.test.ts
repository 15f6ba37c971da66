/*
 * Checks how a folder typed by a person is turned into a path relative to the vault, and how the
 * two kinds of folder differ once it lies outside.
 */
import { homedir } from 'node:os';
import { dirname, join, parse, sep } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { audioFolderOf, inboxFolderOf } from './entered-folder';

const vault = makeVault();

// `undefined` marks an entry that has to throw. The "no such folder" row throws as well, because
// it is enough that the topmost folder of the path exists.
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
  [join(homedir(), 'no such folder/Inbox'), undefined],
  ['~/Inbox', undefined],
])('the inbox folder %j is %j in the vault', (entered, folder) => {
  if (folder === undefined) expect(() => inboxFolderOf(entered, vault)).toThrow('Path outside vault');
  else expect(inboxFolderOf(entered, vault)).toBe(folder);
});

// The vault itself becomes ".", since an empty result already means that nothing was entered. The
// last row takes the topmost folder above the vault: it exists, so it is not mistaken for a folder
// inside.
test.each([
  [' /Audio/ ', 'Audio'],
  [join(vault, 'Audio'), 'Audio'],
  [vault, '.'],
  [' ', ''],
  ['~/Music ', '~/Music'],
  [join(homedir(), 'new/Music'), join(homedir(), 'new/Music')],
  ['../Audio', '../Audio'],
  [parse(vault).root + vault.split(sep)[1], parse(vault).root + vault.split(sep)[1]],
])('the folder for recordings %j is %j, which may lie outside the vault', (entered, folder) => {
  expect(audioFolderOf(entered, vault)).toBe(folder);
});
