/*
 * Pins down where a vault ends: paths are judged after they are resolved, not by their spelling.
 */
import { join, resolve } from 'node:path';

import { expect, test } from 'vitest';

import * as files from '../current-vault';
import { resolveVaultPath, safeJoinVault } from './vault-path';

const VAULT = resolve('/notes/vault');

test.each([
  ['Inbox/idea.md', 'Inbox/idea.md'],
  ['a/../b/./c.md', 'b/c.md'],
  ['..draft/x.md', '..draft/x.md'],
  [join(VAULT, 'a.md'), 'a.md'],
  ['', '.'],
])('%j lies in the vault', (path, inside) => {
  expect(resolveVaultPath(VAULT, path)).toBe(join(VAULT, inside));
});

// The last path becomes "../vault-old/a.md" relative to the vault; a plain comparison of prefixes
// would let it in.
test.each(['..', '../outside.md', 'a/../../outside.md', '/etc/passwd', `${VAULT}-old/a.md`])(
  '%j lies outside',
  (path) => {
    expect(() => resolveVaultPath(VAULT, path)).toThrow('Path outside vault');
    expect(safeJoinVault(VAULT, path)).toBeUndefined();
  },
);

test('without a vault every path is refused; with one, paths are relative to it', () => {
  expect(() => files.resolve('a.md')).toThrow('Vault not configured');
  files.setVaultPath(VAULT);
  expect(files.resolve('a.md')).toBe(join(VAULT, 'a.md'));
});
