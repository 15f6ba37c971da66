/*
 * These tests drive the desktop program from outside: they call it through `app.api`, press keys
 * in its page, and look at the effect in the page, in the process list or on a session bus. Each
 * test starts an app of its own, so none depends on what another has left behind. Within a test,
 * `restart` separates what the program has stored from what it merely held in memory.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';

import { expect, test } from 'vitest';

import { startApp } from './support/app';
import { menuCall, playPanel } from './support/played-panel';
import { startSessionBus } from './support/played-session-bus';

test('requests, errors and events pass between page and main process, also after a restart', async () => {
  const app = await startApp();

  await app.api('setTheme', 'dark');
  expect(await app.api('getTheme')).toEqual({ theme: 'dark', resolved: 'dark' });
  await expect.poll(() => app.events('onThemeChanged')).toEqual(['dark']);
  await expect(app.api('writeFile', 'a.md', 'text')).rejects.toThrow(/^Vault not configured$/);

  await app.restart();
  expect(await app.api('getTheme')).toEqual({ theme: 'dark', resolved: 'dark' });
});

test.skipIf(process.platform === 'win32')(
  'no process outlives the program, even when it is killed',
  async () => {
    const app = await startApp();
    // Finds processes by the data folder in their command line. The `ps` call does not carry that
    // folder itself, so it is not counted.
    const left = () =>
      execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
        .split('\n')
        .filter((line) => line.includes(app.dataFolder));
    // Proves that the filter finds the running program; without this, the empty lists below would
    // also pass if it never matched.
    expect(left()).not.toEqual([]);

    await app.kill();
    await app.restart(); // at once, while the old browser is still exiting
    await app.kill();
    await expect.poll(left, { timeout: 10_000 }).toEqual([]);

    await app.restart();
    await app.close();
    // Asked once, not polled as after a kill: by the time `close` resolves, everything must have
    // exited.
    expect(left()).toEqual([]);
  },
);

test('the program goes on when its window is closed, and a second start brings it back', async () => {
  const app = await startApp();
  await app.closeWindow();
  await app.openWindow();
  expect(await app.api('getConfig', 'language')).toBe('en');
});

test('the zoom keys are for the window alone, which keeps its zoom', async () => {
  const app = await startApp({ settings: { zoomFactor: 1.4 } });
  const zoom = () => app.page.evaluate('getComputedStyle(document.documentElement).zoom');
  expect(await zoom()).toBe('1.4');

  // `pressed` is left undeclared so that it becomes a global, which the later `evaluate` can read.
  await app.page.evaluate('pressed = []; addEventListener("keydown", ({ key }) => pressed.push(key), true)');
  await app.page.keyboard.down('Control');
  // From 1.4, "=" leads to 1.5 and the two "-" to 1.3. "x" is no zoom key, so with Control it is
  // all the page may hear of.
  for (const key of ['=', 'x', '-', '-'] as const) await app.page.keyboard.press(key);
  await expect.poll(zoom).toBe('1.3');
  expect(await app.page.evaluate('pressed')).toEqual(['Control', 'x']);
  await app.restart();
  expect(await zoom()).toBe('1.3');
});

test.runIf(process.platform === 'linux')(
  'the menu of the tray icon speaks the language of the window',
  async () => {
    const session = await startSessionBus();
    const { bus, registered } = await playPanel(session);
    // Listens before the program starts, or the item could register while no one is waiting for
    // it.
    const registration = once(registered, 'item');
    const app = await startApp({ env: { DBUS_SESSION_BUS_ADDRESS: session.address } });
    const [item] = (await registration) as [string];
    // Asks for the tree from the root (0), at every depth (-1), with all properties (empty list).
    // As one JSON string, a single pattern can check the labels and their order.
    const menu = async () => JSON.stringify(await menuCall(bus, item, 'GetLayout', 'iias', [0, -1, []]));
    expect(await menu()).toMatch(/Show Marigrove AI.*Quick Capture.*Quit/);
    await app.api('setConfig', 'language', 'zh');
    await expect.poll(menu).toMatch(/显示 Marigrove AI.*快速捕获.*退出/);
  },
);
