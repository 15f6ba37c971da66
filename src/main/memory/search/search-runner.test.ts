/*
 * Plays the copying of an old backup over a store in use, step by step: the file is cut to
 * nothing, a search runs, then the old bytes arrive.
 */
import { copyFileSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';

import { expect, test } from 'vitest';

import { ask, memoryItem, openMemory, playEmbeddings } from '../../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../../shared/ipc-channels';
import { memoryPathOf } from '../store/memory-db';

test('a backup that is copied over the large store in use ends no program and loses no memory', async () => {
  await playEmbeddings();
  const memory = await openMemory('words');
  const path = memoryPathOf(memory.vault);
  const recall = async () => (await ask(CHANNELS.MEMORY_RECALL, 'Likes rain')).map(({ content }) => content);
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  // These 60,000,000 bytes exceed LARGE_STORE_BYTES (50,000,000), so runSearch asks the child
  // process with its mapped reads.
  memory.db.exec('CREATE TABLE filler AS SELECT zeroblob(6e7) AS zeros'); // as large as thousands of vectors
  await memory.reopen(() => copyFileSync(path, `${path}.old`));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  expect(await recall()).toContain('Likes rain');

  memory.db.pragma('wal_checkpoint(TRUNCATE)');
  truncateSync(path); // how copying begins
  await recall();
  writeFileSync(path, readFileSync(`${path}.old`));
  // The backup was taken before 'b' existed, so that text has to be stored anew, hence the
  // polling.
  await expect.poll(recall, { timeout: 10_000 }).toContain('Likes rain');
  expect(await ask(CHANNELS.MEMORY_LIST)).toHaveLength(2);
});
