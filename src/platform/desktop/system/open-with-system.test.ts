/*
 * Runs the Linux way of opening things with a shell script in place of `xdg-open`, which writes
 * its arguments to a log that the tests compare. No session bus can be found unless a test starts
 * one, so showing an item normally falls back to opening its folder. Two further tests cover
 * processes that outlive their caller and a file manager that answers on the bus.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, mkdirSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { bundleForNode } from '../../../../tests/support/bundle-for-node';
import { startSessionBus } from '../../../../tests/support/played-session-bus';
import { openExternal, openPath, showItemInFolder } from './open-with-system';

describe.runIf(process.platform === 'linux')('with an opener that writes down what it gets', () => {
  let folder: string;
  let log: string;
  beforeEach(() => {
    folder = realpathSync(mkdtempSync(join(homedir(), 'open-')));
    log = join(folder, 'log');
    writeFileSync(log, '');
    // Writes the number of arguments and then each of them, all followed by "|". One argument `x`
    // gives `1|x|`, so a target that was split would show in the count.
    opener('printf "%s|" "$#" "$@" >> "$LOG"');
    vi.stubEnv('LOG', log);
    // The script's folder comes first so that it wins over an installed `xdg-open`; the others
    // supply commands like `sleep`.
    vi.stubEnv('PATH', `${join(folder, 'bin')}:/usr/bin:/bin`);
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
    vi.stubEnv('XDG_RUNTIME_DIR', '');
  });
  afterEach(() => vi.unstubAllEnvs());

  function opener(script: string) {
    mkdirSync(join(folder, 'bin'), { recursive: true });
    writeFileSync(join(folder, 'bin', 'xdg-open'), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, 'bin', 'xdg-open'), 0o755);
  }

  test('an address or a path arrives as one argument, whatever it holds', async () => {
    // The name looks like an option, holds a shell command, quotes and a line break. It arrives
    // unchanged, behind its absolute folder.
    const note = join(folder, '-$(touch oops) "Ä" \n note.md');
    writeFileSync(note, '');
    await openExternal('HTTPS://example.com/a b?q=$(id)&x=";ls');
    // `attach` is dropped, while the other fields keep their order and encoding.
    await openExternal('mailto:a@example.com?subject=Tea%20%26%20milk&attach=/etc/passwd&cc=b@example.com');
    await openPath(note);
    await showItemInFolder(note); // no file manager answers: its folder opens
    expect(readFileSync(log, 'utf8')).toBe(
      `1|https://example.com/a%20b?q=$(id)&x=%22;ls|1|mailto:a@example.com?subject=Tea%20%26%20milk&cc=b@example.com|1|${note}|1|${folder}|`,
    );
  });

  test('what is no web page, is missing or fails to open rejects', async () => {
    // The last one is not a URL at all and already fails to parse; the others are refused for
    // their protocol.
    for (const url of ['file:///etc/passwd', 'tel:+1555', 'javascript:alert(1)', 'no address']) {
      await expect(openExternal(url)).rejects.toThrow();
    }
    await expect(openPath(join(folder, 'missing'))).rejects.toThrow('ENOENT');
    await expect(showItemInFolder(join(folder, 'missing'))).rejects.toThrow('ENOENT');
    expect(readFileSync(log, 'utf8')).toBe('');

    opener('exit 3');
    await expect(openExternal('https://example.com')).rejects.toThrow('No program');
    // The script lies in `bin` below this folder, so now no opener is found, which is a different
    // failure from one that exits with an error.
    vi.stubEnv('PATH', folder);
    await expect(openExternal('https://example.com')).rejects.toThrow('xdg-utils');
  });

  test('a browser that the opener starts in its place neither holds us open nor ends with us', async () => {
    // The 4 seconds of sleep leave time to see the callers end while their openers still run.
    opener('echo started >> "$LOG"; sleep 4; echo "still here" >> "$LOG"');
    const caller = join(folder, 'caller.ts');
    const module = join(import.meta.dirname, 'open-with-system.ts');
    writeFileSync(
      caller,
      `import { openExternal } from ${JSON.stringify(module)}; await openExternal('https://example.com');`,
    );
    const script = await bundleForNode(caller);
    // `detached` gives each caller a process group of its own, so that killing one group spares
    // the other caller and the test runner.
    const [patient, killed] = [1, 2].map(() =>
      spawn(process.execPath, [script], { detached: true, stdio: 'ignore' }),
    );
    // Both openers must have started before the kill, or there would be nothing to survive it.
    await vi.waitFor(() => expect(readFileSync(log, 'utf8')).toBe('started\nstarted\n'), 5_000);
    process.kill(-killed!.pid!, 'SIGKILL'); // as a closing terminal does: the whole group

    // A normal exit with code 0 and no signal; the next line shows that it came before the opener
    // had finished.
    expect(await once(patient!, 'exit')).toEqual([0, null]);
    expect(readFileSync(log, 'utf8')).not.toContain('still here');
    // Two lines, so the opener of the killed caller has lived on as well.
    await vi.waitFor(
      () => expect(readFileSync(log, 'utf8')).toBe('started\nstarted\nstill here\nstill here\n'),
      5_000,
    );
  });

  test('a file manager on the session bus shows the item itself', async () => {
    const bus = await startSessionBus();
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
    const shown: string[] = [];
    await bus.play('org.freedesktop.FileManager1', '/org/freedesktop/FileManager1', {
      name: 'org.freedesktop.FileManager1',
      methods: {
        ShowItems: {
          in: { uris: 'as', startupId: 's' },
          handler: ({ uris }: { uris: string[] }) => {
            shown.push(...uris);
            return null;
          },
        },
      },
    });
    // The space and "#" have to be encoded in the file URL; a bare "#" would cut the path off
    // there.
    const note = join(folder, 'Plan 10:30 #1.md');
    writeFileSync(note, '');
    await showItemInFolder(note);
    expect(shown).toEqual([pathToFileURL(note).href]);
    // The file manager answered, so the opener was not started as well.
    expect(readFileSync(log, 'utf8')).toBe('');
  });
});
