/*
 * Plays the Linux dialog programs with small shell scripts and checks how their output and exit
 * codes become an answer: a path, null for a cancelled dialog, or undefined when none could be
 * shown.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { pickFolder } from './pick-folder';

describe.runIf(process.platform === 'linux')('the folder dialog', () => {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(join(homedir(), 'pick-'));
    // Only this folder is searched, so installed dialogs stay out of the test. The scripts
    // therefore use shell built-ins or full paths.
    vi.stubEnv('PATH', folder);
    vi.stubEnv('DISPLAY', ':0');
  });
  afterEach(() => vi.unstubAllEnvs());

  function dialog(program: string, script: string) {
    writeFileSync(join(folder, program), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, program), 0o755);
  }

  // Only the last line break is removed, since a folder's name may itself end in one. Exit code 1
  // means cancelled unless the error output tells of an unreachable screen.
  test.each([
    ['a plain path', "printf '/home/ada/Notes\\n'", '/home/ada/Notes'],
    ['line breaks, blanks and any letters', "printf '/Ä/日本 \\n\\n \\n\\n'", '/Ä/日本 \n\n \n'],
    ['a slash at its end', "printf '/home/ada/\\n'", '/home/ada'],
    ['the top folder', "printf '/\\n'", '/'],
    ['a cancelled dialog', 'echo "Gtk-Message: no parent" >&2; exit 1', null],
    [
      'a screen that cannot be reached',
      'echo "Gtk-WARNING **: cannot open display: :0" >&2; exit 1',
      undefined,
    ],
    ['a crash', 'kill -ABRT $$', undefined],
  ])('%s', async (_, script, answer) => {
    dialog('zenity', script);
    expect(await pickFolder()).toBe(answer);
  });

  test('without a dialog program or a screen there is no answer; the second program is tried', async () => {
    expect(await pickFolder()).toBeUndefined();
    // Any exit code but 1 counts as no answer, so kdialog is asked next.
    dialog('zenity', 'exit 255');
    dialog('kdialog', `printf '%s|' "$@" > "${folder}/args"; echo /chosen`);
    expect(await pickFolder('Vault; "$(id)"')).toBe('/chosen');
    expect(readFileSync(join(folder, 'args'), 'utf8')).toMatch(
      /^--title\|Vault; "\$\(id\)"\|--getexistingdirectory\|/,
    );
    vi.stubEnv('DISPLAY', '');
    vi.stubEnv('WAYLAND_DISPLAY', '');
    expect(await pickFolder()).toBeUndefined();
  });

  test('asking again closes the dialog that is still open', async () => {
    // The file `open` signals that the script runs. `exec` puts `sleep` in the shell's place, so
    // the kill reaches it directly.
    dialog('zenity', `echo > "${folder}/open"; exec /bin/sleep 20`);
    const first = pickFolder();
    await vi.waitFor(() => expect(existsSync(join(folder, 'open'))).toBe(true), 20_000);
    dialog('zenity', 'echo /chosen');
    // The first call gives null, as if cancelled, because its dialog was killed.
    expect(await Promise.all([first, pickFolder()])).toEqual([null, '/chosen']);
  });
});
