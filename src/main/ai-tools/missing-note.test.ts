/*
 * Reads missing notes through the tool in a small indexed vault, to check which other note the
 * error suggests.
 */
import { afterAll, expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { setVaultPath } from '../vault/current-vault';
import { closeVaultIndexer, initVaultIndexer } from '../vault/open-index';
import { readNoteContentTool } from './read-note-tool';

afterAll(closeVaultIndexer);

test('an agent is told of a note that a link of the missing path would open, and of no other', async () => {
  setVaultPath(makeVault({ 'Projects/Bath/MOC.md': 'Tiles', 'Projects/Garden/Plan.md': 'Beans' }));
  await initVaultIndexer();
  const read = (path: string) => expect(readNoteContentTool.execute('1', { path })).rejects;
  const other = 'One of those with this name: Projects/Bath/MOC.md';
  for (const path of ['MOC.md', 'moc', 'Bath/MOC.md']) await read(path).toThrow(other);
  // A MOC.md does exist, but in Bath. The folder in the asked path rules it out, so the agent is
  // sent to search instead.
  await read('Projects/Garden/MOC.md').toThrow('Use glob to find it.');
});
