/*
 * Checks which browser is picked, using small files that pose as programs. Each test starts with a
 * new folder whose subfolders "a" and "b" make up the whole PATH, and adds programs step by step,
 * so an expectation depends on the files made before it.
 */
import { chmodSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { findBrowser, folderForBrowser } from './find-browser';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(homedir(), 'browsers-'));
  vi.stubEnv('PATH', [join(folder, 'a'), join(folder, 'b')].join(delimiter));
  vi.stubEnv('CHROME_PATH', '');
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

function program(path: string, mode = 0o755): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, '');
  chmodSync(path, mode);
  return path;
}

test('the person’s choice comes first, then the best known name, whatever folder of PATH it is in', () => {
  expect(findBrowser()).toBeUndefined();

  program(join(folder, 'a', 'google-chrome'), 0o644); // cannot be started
  mkdirSync(join(folder, 'a', 'google-chrome-stable')); // a folder can be "executed" too
  const edge = program(join(folder, 'a', 'microsoft-edge'));
  expect(findBrowser()).toBe(edge);

  // "b" is the later folder, yet this one wins: the search goes through the names first, then the
  // folders.
  const chromium = program(join(folder, 'b', 'chromium'));
  expect(findBrowser()).toBe(chromium);

  // A chosen path without a program is passed over, and the search goes on in PATH.
  vi.stubEnv('CHROME_PATH', join(folder, 'removed'));
  expect(findBrowser()).toBe(chromium);

  vi.stubEnv('CHROME_PATH', program(join(folder, 'my browser')));
  expect(findBrowser()).toBe(join(folder, 'my browser'));
});

test('Ubuntu’s Chromium, a snap, comes last and gets a folder that it may use', () => {
  const data = join(homedir(), '.local', 'share', 'My Notes');
  const snap = program(join(folder, 'a', 'chromium'));
  // Overwriting keeps the file's executable mode. The first line and the path under /snap/bin/
  // mark the script as a snap.
  writeFileSync(
    snap,
    '#!/bin/sh\nif ! [ -x /snap/bin/chromium ]; then exit 1; fi\nexec /snap/bin/chromium "$@"\n',
  );
  expect(findBrowser()).toBe(snap);
  expect(folderForBrowser(snap, data)).toBe(join(homedir(), 'snap/chromium/common/My Notes'));

  // Edge comes later by name and by folder, but a snap is taken only when PATH offers nothing
  // else.
  const edge = program(join(folder, 'b', 'microsoft-edge'));
  expect(findBrowser()).toBe(edge);
  expect(folderForBrowser(edge, data)).toBe(data);
});

test.each([
  ['darwin', () => join(homedir(), 'Applications/Chromium.app/Contents/MacOS/Chromium')],
  ['win32', () => join(folder, 'x86', 'Microsoft/Edge/Application/msedge.exe')],
  ['win32', () => join(folder, 'local', 'Google/Chrome/Application/chrome.exe')],
] as const)('on %s it is found where its installer puts it', (platform, place) => {
  // PATH holds no program here, so the search falls through to the folders of this platform.
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform);
  vi.stubEnv('ProgramFiles(x86)', join(folder, 'x86'));
  vi.stubEnv('LOCALAPPDATA', join(folder, 'local'));
  const browser = program(place());
  expect(findBrowser()).toBe(browser);
});
