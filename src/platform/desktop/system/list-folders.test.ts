/*
 * Checks the folder list and the making of folders on real folders in the home directory,
 * including links, odd names and paths that do not exist.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { createFolder, listFolders } from './list-folders';

test('folders and links to them are listed in reading order, nothing else', async () => {
  const folder = mkdtempSync(join(homedir(), 'list-'));
  for (const name of ['Year 10', 'year 9', '.hidden', 'notes ']) mkdirSync(join(folder, name));
  writeFileSync(join(folder, 'file.md'), '');
  symlinkSync(join(folder, 'notes '), join(folder, 'a link'));
  symlinkSync(join(folder, 'missing'), join(folder, 'broken'));

  // The hidden folder, the file and the broken link are left out. Numbers compare by value, so 9
  // comes before 10, where plain string order would put "Year 10" first.
  const names = ['a link', 'notes ', 'year 9', 'Year 10'];
  // The path is resolved first: "notes /.." leads back to `folder`.
  expect(await listFolders(`${folder}/notes /..`)).toEqual({
    path: folder,
    parent: homedir(),
    folders: names.map((name) => ({ name, path: join(folder, name) })),
  });
  expect(await listFolders(join(folder, 'missing'))).toEqual({
    path: join(folder, 'missing'),
    parent: folder,
    folders: [],
  });
  expect(await listFolders('/')).not.toHaveProperty('parent');
});

test('a folder is made only inside the one that is shown', async () => {
  const folder = mkdtempSync(join(homedir(), 'create-'));
  const made = { path: join(folder, 'My notes'), parent: folder, folders: [] };
  expect(await createFolder(folder, 'My notes')).toEqual(made);
  // Making it again succeeds, since a folder of that name is already there.
  expect(await createFolder(folder, 'My notes')).toEqual(made);
  // Each of these resolves to a path whose last part differs from the name given: "a/b" ends in
  // "b".
  for (const name of ['', '.', '..', '../out', 'a/b', '/out']) {
    await expect(createFolder(folder, name), name).rejects.toThrow('Not a name');
  }
  writeFileSync(join(folder, 'file'), '');
  await expect(createFolder(folder, 'file')).rejects.toThrow('EEXIST');
});
