/*
 * Checks that makeFolder refuses to work in a vault whose folder is gone or has become empty, and
 * that mayBeEmpty lifts the second refusal.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { setVaultPath } from '../current-vault';
import { makeFolder, mayBeEmpty } from './vault-folder';

test('folders are made in a vault and beside it, but never the vault', () => {
  const vault = makeVault();
  setVaultPath(vault);
  makeFolder(join(vault, 'a/b'));
  expect(existsSync(join(vault, 'a/b'))).toBe(true);

  rmSync(vault, { recursive: true });
  expect(() => makeFolder(join(vault, 'a'))).toThrow(`The vault folder cannot be found: ${vault}`);
  expect(existsSync(vault)).toBe(false);
  // The vault is still missing here, but a sibling that only shares the start of its name is
  // outside it, so no check applies.
  makeFolder(`${vault}-export/a`);
  expect(existsSync(`${vault}-export/a`)).toBe(true);
});

test('nothing is made in the empty mount point of a vault whose disk is away, until somebody opens it as it is', () => {
  const vault = makeVault({ '.marigrove/sessions/a.jsonl': '' });
  // This folder exists already; the call counts because it finds the vault filled and remembers
  // that, without which the empty folder below would be accepted.
  makeFolder(join(vault, '.marigrove/sessions'), vault);
  rmSync(join(vault, '.marigrove'), { recursive: true });
  expect(() => makeFolder(join(vault, '.marigrove/sessions'), vault)).toThrow('cannot be found');
  expect(readdirSync(vault)).toEqual([]);
  mayBeEmpty(vault);
  makeFolder(join(vault, '.marigrove/sessions'), vault);
});
