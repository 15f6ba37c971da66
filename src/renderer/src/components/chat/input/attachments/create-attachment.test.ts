/*
 * Checks how a path is split into name, extension and type, and how a full path is shortened to a
 * vault-relative one.
 */
import { expect, test } from 'vitest';

import { createAttachment, pathInVault } from './create-attachment';

// The `constructor` rows guard the type lookup: in a plain object that key would find an inherited
// member instead of falling back to `other`.
test.each([
  ['Notes/Report.final.PDF', 'Report.final', 'pdf', 'pdf'],
  ['.gitignore', '.gitignore', '', 'other'],
  ['a.b/Makefile', 'Makefile', '', 'other'],
  ['C:/Users/u/cat.JPG', 'cat', 'jpg', 'image'],
  ['读书.md', '读书', 'md', 'markdown'],
  ['main.rs', 'main', 'rs', 'code'],
  ['photo.heic', 'photo', 'heic', 'other'],
  ['constructor', 'constructor', '', 'other'],
  ['x.constructor', 'x', 'constructor', 'other'],
])('%s is %s, "%s", of the kind %s', (path, name, extension, type) => {
  expect(createAttachment(path, '1')).toEqual({ id: '1', name, path, fullPath: path, extension, type });
});

// `vault-old` merely begins with the same letters, so the prefix must be compared including its
// slash.
test.each([
  ['/home/u/vault', '/home/u/vault/Notes/a.md', 'Notes/a.md'],
  ['/home/u/vault', '/home/u/vault-old/a.md', '/home/u/vault-old/a.md'],
  ['', '/home/u/a.md', '/home/u/a.md'],
])('in the vault %j the file %j is called %j', (vault, path, own) => {
  expect(pathInVault(vault, path)).toBe(own);
});
