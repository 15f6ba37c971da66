/*
 * Runs shell scripts in place of a browser, to check what the error of a failed start says and
 * which locale the process gets.
 */
import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { startBrowserProcess } from './browser-process';

/** Starts a shell script in place of a browser. */
function startScript(script: string): Promise<unknown> {
  const folder = mkdtempSync(join(tmpdir(), 'marigrove-browser-'));
  const program = join(folder, 'browser');
  // Exit code 1 does not count as a profile in use, so the start is given up after three attempts
  // instead of fifty.
  writeFileSync(program, `#!/bin/sh\n${script}\nexit 1\n`);
  chmodSync(program, 0o755);
  // The connection never succeeds: it rejects once the script has exited, which leads to the next
  // attempt or the final error.
  return startBrowserProcess({ program, profile: join(folder, 'profile'), args: [] }, ({ ended }) =>
    ended.then(() => Promise.reject(new Error('It has ended'))),
  );
}

test('a browser that does not start says why, and nothing about the message bus', async () => {
  const lines = [
    '[1:1:ERROR:ozone_platform_x11.cc:257] Missing X server or $DISPLAY',
    '[1:1:ERROR:env.cc:253] The platform failed to initialize.  Exiting.',
    '[1:2:ERROR:bus.cc:405] Failed to connect to the bus: Could not parse server address',
  ];
  // The bus message is dropped before the last two lines are taken, or it would push out the
  // first. That one gains a full stop, the other keeps its own.
  await expect(startScript(`cat >&2 <<'END'\n${lines.join('\n')}\nEND`)).rejects.toThrow(
    /^Missing X server or \$DISPLAY\. The platform failed to initialize\. {2}Exiting\.$/,
  );
});

test.each([
  ['no language is set', ''],
  ['the language that is set is not installed', 'xx_XX.UTF-8'],
])('a browser knows the letters of all file names although %s', async (_, language) => {
  for (const name of ['LC_ALL', 'LC_CTYPE']) vi.stubEnv(name, '');
  vi.stubEnv('LANG', language);
  // What the script prints to its error output becomes the message of the error.
  await expect(startScript('echo "$LC_ALL" >&2')).rejects.toThrow('C.UTF-8');
});
