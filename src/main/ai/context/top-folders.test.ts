/*
 * Checks the single line that names a vault's top folders.
 */
import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { describeTopFolders } from './top-folders';

test('at most a dozen folders are named, on one line and with short names', () => {
  // Without `.git` 14 folders remain, so `m` and `n` give way to the ellipsis. "Briefe " has 7
  // characters, which leaves 17 of the 24 for the x's.
  const names = [
    '.git',
    'Ärzte\nund Termine',
    `Briefe ${'x'.repeat(200)}`,
    ...'c d e f g h i j k l m n'.split(' '),
  ];
  const vault = makeVault(Object.fromEntries(names.map((name) => [`${name}/a.md`, ''])));
  expect(describeTopFolders(vault)).toBe(
    `Top folders: Ärzte und Termine, Briefe ${'x'.repeat(17)}..., c, d, e, f, g, h, i, j, k, l, …`,
  );
  // A note at the top level is no folder.
  expect(describeTopFolders(makeVault({ 'a.md': '' }))).toBeUndefined();
});
