/*
 * Checks the paths that `userFolders` builds from a replaced platform and stubbed variables, so
 * the results do not depend on the machine's own settings. Everything replaced is undone after
 * each test.
 */
import { join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { userFolders } from './user-folders';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('the folders follow the environment at each call, and relative settings do not count', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('linux');
  // On POSIX systems `homedir()` reads this variable at each call, so changing it below moves the
  // fallback paths.
  vi.stubEnv('HOME', '/home/ada');
  vi.stubEnv('XDG_DATA_HOME', '/disk/data');
  vi.stubEnv('XDG_STATE_HOME', undefined);
  vi.stubEnv('XDG_CACHE_HOME', 'cache');
  expect(userFolders('My Notes')).toEqual({
    data: '/disk/data/My Notes',
    logs: '/home/ada/.local/state/My Notes/logs',
    cache: '/home/ada/.cache/My Notes',
  });
  vi.stubEnv('HOME', '/home/bob');
  expect(userFolders('My Notes').cache).toBe('/home/bob/.cache/My Notes');
});

test.each([
  ['darwin', ['/home/ada/Library/Application Support', '/home/ada/Library/Logs', '/home/ada/Library/Caches']],
  ['win32', ['/roaming', '/local', '/local']],
] as const)('on %s they lie where that system keeps them', (platform, parents) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);
  vi.stubEnv('HOME', '/home/ada');
  vi.stubEnv('APPDATA', '/roaming');
  vi.stubEnv('LOCALAPPDATA', '/local');
  const { data, logs, cache } = userFolders('My Notes');
  [data, logs, cache].forEach((folder, index) =>
    expect(folder).toContain(join(parents[index] ?? '?', 'My Notes')),
  );
  // On win32 logs and cache share `/local`, so only their last parts, `Logs` and `Cache`, keep
  // them apart.
  expect(new Set([data, logs, cache]).size).toBe(3);
});
