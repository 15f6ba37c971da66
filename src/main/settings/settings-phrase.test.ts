/*
 * Starts a fresh Node process for each way of giving the passphrase, because `settings-phrase.ts`
 * does its work once, while it is imported. The child prints the phrase, then what is left in its
 * environment.
 */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';

test('the passphrase comes from the environment or through standard input, and no other program can read it', async () => {
  const module = await bundleForNode(join(import.meta.dirname, 'settings-phrase.ts'));
  const script = `
    const { settingsPhrase } = await import(process.argv[1]);
    console.log(settingsPhrase, process.env.MARIGROVE_SETTINGS_KEY);
    const { readFileSync } = await import('node:fs');
    if (process.platform === 'linux') console.log(/phrase/.test(readFileSync('/proc/self/environ')));`;
  const run = (given?: string) => {
    // A variable set to undefined is not passed to the child, so `run()` stands for no passphrase
    // at all.
    const env = { ...process.env, MARIGROVE_SETTINGS_KEY: given };
    const args = ['--input-type=module', '-e', script, module];
    return spawnSync(process.execPath, args, { env, input: 'from a pipe', encoding: 'utf8' }).stdout.trim();
  };
  // The child searches its own /proc entry for "phrase", which exists only on Linux.
  const isReadable = process.platform === 'linux' ? '\nfalse' : '';
  expect([run('-'), run('a phrase'), run()]).toEqual([
    `from a pipe undefined${isReadable}`,
    `a phrase undefined${isReadable}`,
    `undefined undefined${isReadable}`,
  ]);
});
