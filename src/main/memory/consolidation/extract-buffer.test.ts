/*
 * Puts a stored buffer on disk by hand, with one turn and one withdrawn hash, then opens the
 * buffer for that vault and compares what an extraction gets from it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { appFolders } from '../../app-folders';
import { getMemorySystemConfig, setMemorySystemConfig } from '../memory-settings';
import { computeContentHash } from '../store/memory-entry-utils';
import { closeExtractBuffer, openExtractBuffer, takeExtractTurns } from './extract-buffer';

test('withdrawn texts of which an older version has stored the hashes alone still count', async () => {
  const vault = makeVault();
  const turns = [{ role: 'user', content: 'I moved to Munich.', saidAt: 1000 }];
  const left = { turns, withdrawn: [computeContentHash('Lives in Munich')], consolidatedAt: 2000 };
  const config = getMemorySystemConfig();
  // Both switches have to be on before the buffer opens, because openExtractBuffer otherwise
  // starts with no unread turns.
  config.dream.extract.enabled = true;
  setMemorySystemConfig({ ...config, enabled: true });
  // The file has to exist before the first opening: its content is read once and then kept in
  // memory.
  writeFileSync(join(appFolders().data, 'unread-messages.json'), JSON.stringify({ [vault]: left }));
  openExtractBuffer(vault);
  const taken = takeExtractTurns();
  expect([taken.turns, taken.withdrawn]).toEqual([turns, []]);
  expect(['Lives in Munich', 'Lives in Bonn'].map(taken.isWithdrawn)).toEqual([true, false]);
  await closeExtractBuffer();
});
