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
