/*
 * Tests the desktop handlers with a fake desktop and a fake window that write each call into one
 * shared list. Requests go through answerRequest, and the tests compare the list to see what
 * happened and in which order. The handlers are registered once for the whole file, so the fakes
 * read variables that each test may change.
 */
import { beforeEach, expect, test } from 'vitest';

import type { Desktop, DesktopWindow } from '../../platform/desktop';
import type { RequestChannel } from '../../shared/channel';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { answerRequest } from '../ipc/handle';
import { getConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { setDesktop } from './desktop';
import { registerDesktopHandlers } from './handlers';

/** What the handlers did to the desktop and the window, in order. */
const done: unknown[][] = [];
/**
 * Returns a function that records its name and arguments; void drops the number that push returns.
 */
const note =
  (name: string) =>
  (...args: unknown[]) =>
    void done.push([name, ...args]);
const noteAsync = (name: string) => async (arg: string) => note(name)(arg);

let prefersDark = false;
/**
 * Registration replaces this with the listener of the handlers, so calling it plays a change of
 * the system preference.
 */
let changePreference = () => {};
/**
 * Only send exists, so a handler that used anything else of the window would fail here.
 */
const window = { send: note('send') } as Partial<DesktopWindow> as DesktopWindow;

registerDesktopHandlers({
  selectFolder: async () => null,
  showItemInFolder: noteAsync('show'),
  openExternal: noteAsync('browse'),
  prefersDark: () => prefersDark,
  onPrefersDarkChanged: (listener) => {
    changePreference = listener;
  },
  updateTitleBarOverlay: note('title bar'),
});

/**
 * The arguments are unknown on purpose, so that a test can send values of the wrong type.
 */
const ask = <Args extends unknown[], Answer>(channel: RequestChannel<Args, Answer>, ...args: unknown[]) =>
  answerRequest(window, channel, args);

// The list is emptied in place because note keeps pushing to the same array. The stored theme is
// not reset, so each theme test sets its own first.
beforeEach(() => {
  setVaultPath('/vault');
  setDesktop({ windows: () => [window] } as Partial<Desktop> as Desktop);
  prefersDark = false;
  done.length = 0;
});

// A colon in a note's name does not make the path absolute, while a drive letter followed by a
// slash or backslash does, on any system.
test.each([
  ['Plans/Plan 10:30.md', '/vault/Plans/Plan 10:30.md'],
  ['a: first.md', '/vault/a: first.md'],
  ['/tmp/report.pdf', '/tmp/report.pdf'],
  ['C:\\Notes\\a.md', 'C:\\Notes\\a.md'],
  ['C:/Notes/a.md', 'C:/Notes/a.md'],
])('%j is shown at %j', async (path, shown) => {
  await ask(IPC_CHANNELS.SHOW_IN_FOLDER, path);
  expect(done).toEqual([['show', shown]]);
});

test('only web addresses reach the browser', async () => {
  // Other schemes, a leading blank and values that are not text are ignored without an error.
  for (const url of ['file:///etc/passwd', 'mailto:a@b.c', ' https://x.test', 5, undefined]) {
    expect(await ask(IPC_CHANNELS.OPEN_EXTERNAL, url)).toBeUndefined();
  }
  await ask(IPC_CHANNELS.OPEN_EXTERNAL, 'HTTPS://x.test');
  expect(done).toEqual([['browse', 'HTTPS://x.test']]);
});

test('a new theme is stored, sent to the window and shown in the title bar', async () => {
  await ask(IPC_CHANNELS.THEME_SET, 'dark');
  await ask(IPC_CHANNELS.COLOR_THEME_SET, 'aurora');
  changePreference(); // of no interest while the theme is fixed

  expect([getConfig('theme'), getConfig('colorTheme')]).toEqual(['dark', 'aurora']);
  // The single change of preference adds no entry: each theme request accounts for one message and
  // one title bar update.
  expect(done).toEqual([
    ['send', 'config:theme-changed', 'dark'],
    ['title bar'],
    ['send', 'config:color-theme-changed', 'aurora'],
    ['title bar'],
  ]);
});

test('the theme "system" follows the preference of the desktop', async () => {
  await ask(IPC_CHANNELS.THEME_SET, 'system');
  prefersDark = true;
  changePreference();
  expect(await ask(IPC_CHANNELS.THEME_GET)).toEqual({ theme: 'system', resolved: 'dark' });
  // The window receives the resolved theme, first light and then dark, and never the word
  // "system".
  expect(done.filter(([name]) => name === 'send')).toEqual([
    ['send', 'config:theme-changed', 'light'],
    ['send', 'config:theme-changed', 'dark'],
  ]);
});
