/*
 * Pretends to run on Windows and checks that getShellConfig throws while the given folder holds no
 * bash of Git, and returns its path once the file exists.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { getShellConfig } from './bash-shell';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test.each(['ProgramFiles', 'LOCALAPPDATA'])(
  'on Windows the shell is that of Git in %s, or none',
  (variable) => {
    vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
    const folder = mkdtempSync(join(homedir(), 'windows-'));
    // Both are emptied first, so that a Git installed on the machine is not found through the
    // other variable.
    vi.stubEnv('ProgramFiles', '');
    vi.stubEnv('LOCALAPPDATA', '');
    vi.stubEnv(variable, folder);
    expect(getShellConfig).toThrow('Please install Git for Windows');

    const bash = join(folder, variable === 'LOCALAPPDATA' ? 'Programs' : '', 'Git', 'bin', 'bash.exe');
    mkdirSync(dirname(bash), { recursive: true });
    writeFileSync(bash, '');
    expect(getShellConfig()).toEqual({ shell: bash, args: ['-c'] });
  },
);
