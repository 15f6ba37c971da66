import { execFileSync } from 'node:child_process';

import { expect, test } from 'vitest';

import { startApp } from './support/app';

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
    const left = () =>
      execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
        .split('\n')
        .filter((line) => line.includes(app.dataFolder));
    expect(left()).not.toEqual([]);

    await app.kill();
    await app.restart(); // at once, while the old browser is still exiting
    await app.kill();
    await expect.poll(left, { timeout: 10_000 }).toEqual([]);

    await app.restart();
    await app.close();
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

  await app.page.evaluate('pressed = []; addEventListener("keydown", ({ key }) => pressed.push(key), true)');
  await app.page.keyboard.down('Control');
  for (const key of ['=', 'x', '-', '-'] as const) await app.page.keyboard.press(key);
  await expect.poll(zoom).toBe('1.3');
  expect(await app.page.evaluate('pressed')).toEqual(['Control', 'x']);
  await app.restart();
  expect(await zoom()).toBe('1.3');
});
