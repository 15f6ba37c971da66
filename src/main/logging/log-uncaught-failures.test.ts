/*
 * Runs `logUncaughtFailures` in a child process whose output pipes are closed, then lets it log an
 * error and a rejection.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';

import { expect, test } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';

test('a program whose terminal has been closed keeps running, without an endless loop of errors', async () => {
  const script = await bundleForNode(fileURLToPath(new URL('./log-uncaught-failures.ts', import.meta.url)));
  const program = `
    const { logUncaughtFailures } = await import(${JSON.stringify(script)});
    logUncaughtFailures();
    let failures = 0;
    process.on('uncaughtException', () => { if (++failures > 20) process.exit(1); });
    setTimeout(() => { console.error('gone'); Promise.reject(new Error('one')); }, 100);
    setTimeout(() => process.exit(0), 1000);
  `;
  // An empty `VITEST` is falsy, so the child's logger writes to its console too, where the closed
  // pipes matter.
  const child = spawn(process.execPath, ['--input-type=module', '-e', program], {
    env: { ...process.env, VITEST: '' },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  // Without readers, later writes of the child fail with EPIPE.
  child.stdout.destroy();
  child.stderr.destroy();
  // More than 20 uncaught exceptions would give exit code 1.
  expect(await once(child, 'exit')).toEqual([0, null]);
});
