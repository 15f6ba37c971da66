/*
 * Checks that the tree and the inbox evaluate only the beginning of a huge note.
 */
import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { setVaultPath } from '../current-vault';
import { loadInboxFiles } from './note-files';
import { readNotes } from './note-tree';

test('of a huge note the windows get only the beginning', async () => {
  // Above 10,000,000 bytes only the first 1,000,000 are read: the tags lie within them, the image
  // does not.
  const text = `---\ntags: [log]\n---\nstart ${'x'.repeat(11_000_000)} ![[end.png]]`;
  const vault = makeVault({ 'Inbox/log.md': text });
  setVaultPath(vault);
  const [note] = await readNotes(vault, ['Inbox/log.md']);
  expect([note?.tags, note?.coverRef]).toEqual([['log'], undefined]);
  const [file] = await loadInboxFiles('Inbox');
  expect(text.startsWith(file!.content)).toBe(true);
  expect(file!.content.length).toBeLessThan(1_000_001);
});
