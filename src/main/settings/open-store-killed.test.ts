/*
 * Checks that a store survives the sudden death of its writer. Each round starts a child process
 * that stores rising numbers and prints each after `set` has returned, kills it at a random
 * moment, then opens the same folder here and compares the number found with the last one printed.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';
import { numberOr } from '../../shared/values';
import { openStore } from './open-store';

/**
 * `writeSync` comes after `set`, so a printed number stands for a finished write.
 */
const WRITER = `
  import { writeSync } from 'node:fs';
  const [module, folder, from] = process.argv.slice(1);
  const { openStore } = await import(module);
  const store = openStore(folder, {});
  for (let n = Number(from) + 1; ; n++) {
    store.set('settings', { n, filler: 'x'.repeat(100_000 + n) });
    writeSync(1, n + '\\n');
  }`;

const module = await bundleForNode(join(import.meta.dirname, 'open-store.ts'));

test('a killed writer leaves a readable file that holds every confirmed write', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  const failures: string[] = [];
  let confirmed = 0;

  for (let round = 0; round < 6; round++) {
    const args = ['--input-type=module', '-e', WRITER, module, folder, String(confirmed)];
    const writer = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    let said = '';
    writer.stdout.on('data', (chunk) => (said += chunk));
    // Waiting for the first number keeps the kill out of the start-up phase.
    await once(writer.stdout, 'data');
    await setTimeout(Math.random() * 40);
    writer.kill('SIGKILL');
    // 'close' comes once the output has ended, so `said` is complete.
    await once(writer, 'close');

    const promised = Number(said.trim().split('\n').at(-1));
    const found = numberOr(openStore(folder, {}).get('settings.n'), 0);
    // Finding more than was promised is fine: the kill fell between storing and printing.
    if (found < promised) failures.push(`promised ${promised}, found ${found}`);
    // With 7 promised and 8 found, the next writer begins at 9.
    confirmed = Math.max(found, promised);
  }

  expect(failures).toEqual([]);
  expect(confirmed).toBeGreaterThan(6); // they did write
  rmSync(folder, { recursive: true, force: true });
}, 30_000);
