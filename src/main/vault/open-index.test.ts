/*
 * Opens, replaces and fails to open the index of a vault, mostly while an earlier opening is still
 * under way. The module under test holds one current index: each opening drops the one before, and
 * an overtaken call answers false. That state outlives a test, so the index is closed after each
 * one.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { afterEach, expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { setVaultPath } from './current-vault';
import { closeVaultIndexer, getIndexer, getIndexError, initVaultIndexer } from './open-index';

afterEach(closeVaultIndexer);

/**
 * Enough text per note that the first sync is still running when a test steps in.
 */
const manyNotes = (count: number) =>
  makeVault(Object.fromEntries(Array.from({ length: count }, (_, n) => [`${n}.md`, 'word '.repeat(200)])));

test('a vault chosen during the first sync of another gets an index of its own, and keeps it', async () => {
  setVaultPath(manyNotes(3000));
  const first = initVaultIndexer();
  // Can be read without waiting for the opening: the index is set before the first await in
  // initVaultIndexer.
  const firstIndexer = getIndexer();
  await expect.poll(() => firstIndexer?.getStatus().noteCount, { interval: 5 }).toBeGreaterThan(0);

  const second = manyNotes(5);
  setVaultPath(second);
  expect(await Promise.all([first, initVaultIndexer()])).toEqual([false, true]);
  expect(firstIndexer?.getStatus().ready).toBe(false);
  expect(getIndexer()?.vaultPath).toBe(second);
  expect(getIndexer()?.getStatus()).toMatchObject({ ready: true, noteCount: 5 });
  expect(getIndexError()).toBeNull();
});

test('opening the same vault again while it is being indexed comes to one whole index', async () => {
  setVaultPath(manyNotes(1500));
  // Each call drops the index of the call before it at once, so only the third still owns the
  // current one when it ends.
  expect(await Promise.all([initVaultIndexer(), initVaultIndexer(), initVaultIndexer()])).toEqual([
    false,
    false,
    true,
  ]);
  expect(getIndexer()?.getStatus().noteCount).toBe(1500);
});

test('a new vault that is opened several times in a row always gets an index', async () => {
  for (let round = 0; round < 50; round++) {
    setVaultPath(makeVault({ 'a.md': '' }));
    const openings = Array.from({ length: 4 }, async (_, n) => {
      // Varies the order and the gaps of the four calls: in round 15 they wait 0, 15, 30 and 5 ms,
      // so the last one overtakes two others.
      await sleep((n * round) % 40);
      return initVaultIndexer();
    });
    await Promise.all(openings);
    expect(getIndexer()?.getStatus().noteCount).toBe(1);
  }
});

test('why an index cannot be opened is remembered until one can', async () => {
  const vault = manyNotes(1500);
  writeFileSync(join(vault, '.marigrove'), 'a file where the folder should be');
  setVaultPath(vault);
  await expect(initVaultIndexer()).rejects.toThrow('EEXIST');
  expect([getIndexer(), getIndexError()]).toEqual([undefined, expect.stringContaining('EEXIST')]);

  rmSync(join(vault, '.marigrove'));
  const opened = initVaultIndexer();
  await expect.poll(() => getIndexer()?.ready, { interval: 1 }).toBe(true);
  expect(getIndexError()).toBeNull(); // although its first sync is still running
  expect([await opened, getIndexError()]).toEqual([true, null]);

  // Without a path the call returns false instead of throwing, but still closes the index that was
  // open.
  setVaultPath('');
  expect([await initVaultIndexer(), getIndexer(), getIndexError()]).toEqual([
    false,
    undefined,
    'Vault path not configured',
  ]);
});
