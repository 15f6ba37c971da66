import { execFileSync } from 'node:child_process';

import { expect, test } from 'vitest';

import { startApp } from './support/app';

test('a page asks, is answered, refused and told, also after a restart', async () => {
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
    await app.restart(); // at once, while the old browser is still ending
    await app.kill();
    await expect.poll(left, { timeout: 10_000 }).toEqual([]);

    await app.restart();
    await app.close();
    expect(left()).toEqual([]);
  },
);
