/*
 * Runs the vault lifecycle with made-up services that write down when they start and stop, and in
 * which vault. The tests call open, close and settled and then compare the list of events, so a
 * wrong order or a service started twice shows up there. A stop reads the current vault path anew
 * instead of using its argument, which reveals whether the path was changed too early.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { getVaultPath } from './current-vault';
import { mustBeFilled } from './files/vault-folder';
import { createVaultServices, type VaultService } from './vault-services';

function recorded(stopMs = 0) {
  const events: string[] = [];
  const service =
    (name: string): VaultService =>
    (vaultPath) => {
      events.push(`${name} starts in ${vaultPath}`);
      return async () => {
        await sleep(stopMs);
        events.push(`${name} stopped, still in ${getVaultPath()}`);
      };
    };
  return { events, service };
}

test('services start in order, stop in reverse order, and belong to one vault at a time', async () => {
  const { events, service } = recorded();
  const vault = createVaultServices([service('index'), service('runs')]);
  // With nothing running there is no stop to wait for, so open gets as far as starting both
  // services before it returns its promise.
  void vault.open('/a');
  expect([getVaultPath(), events.length]).toEqual(['/a', 2]); // at once: the first requests of a page need it
  await vault.open('/b');
  await vault.close();
  expect(getVaultPath()).toBe('');
  expect(events).toEqual([
    'index starts in /a',
    'runs starts in /a',
    'runs stopped, still in /a',
    'index stopped, still in /a',
    'index starts in /b',
    'runs starts in /b',
    'runs stopped, still in /b',
    'index stopped, still in /b',
  ]);
});

test('of quick changes only the last vault is opened, and whoever waits gets that one', async () => {
  const { events, service } = recorded(20);
  const vault = createVaultServices([service('index')]);
  await vault.open('/a');
  // The change to /b begins the stop, which takes 20 ms; /c and, 5 ms later, /d wait for that same
  // stop. When it ends, only /d is still the newest request. A caller of settled gets /d too,
  // because it waits again whenever another change has replaced the one it awaited.
  const changes = [vault.open('/b'), vault.open('/c')];
  const seenByRequest = vault.settled().then(getVaultPath);
  changes.push(sleep(5).then(() => vault.open('/d')));
  expect(await seenByRequest).toBe('/d');
  await Promise.all(changes);
  expect(events).toEqual(['index starts in /a', 'index stopped, still in /a', 'index starts in /d']);
});

test('a vault whose disk comes later than the program is opened once it is there', async () => {
  const { events, service } = recorded();
  const vault = createVaultServices([service('index')]);
  const disk = join(makeVault(), 'disk');
  await vault.open(disk);
  await vault.settled();
  expect(events).toEqual([`index starts in ${disk}`]);
  mkdirSync(disk);
  // The first call reopens the vault and clears the missing mark before it yields, so the second
  // only waits and the service restarts once.
  await Promise.all([vault.settled(), vault.settled()]);
  await vault.settled();
  expect(events.slice(1)).toEqual([`index stopped, still in ${disk}`, `index starts in ${disk}`]);
});

test('a vault that is opened again counts as missing while its folder is the empty mount point of a disk', async () => {
  const { events, service } = recorded();
  const vault = createVaultServices([service('index')]);
  const mountPoint = makeVault();
  mustBeFilled(mountPoint);
  await vault.open(mountPoint);
  await vault.settled();
  expect(events).toHaveLength(1);
  mkdirSync(join(mountPoint, 'Notes'));
  await vault.settled();
  await vault.settled();
  expect(events).toHaveLength(3);
});

test('a service that fails or hangs keeps neither the others nor the next vault back', async () => {
  const { events, service } = recorded();
  const failing: VaultService = (path) => {
    if (path === '/a') throw new Error('No start');
    return () => {
      throw new Error('No stop');
    };
  };
  const hanging: VaultService = () => () => new Promise(() => {});
  // Stops run in reverse, so index is the last one: its start and stop in both vaults show that
  // the hanging service was given up after 20 ms and that the thrown errors were caught.
  const vault = createVaultServices([service('index'), failing, hanging], 20);
  await vault.open('/a');
  await vault.open('/b');
  await vault.close();
  expect(events).toHaveLength(4);
});
