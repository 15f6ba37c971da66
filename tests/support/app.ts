import { afterAll } from 'vitest';

import { type App, type AppOptions, openApp } from './open-app';

export type { App, AppOptions };

const open = new Set<App>();
afterAll(() => Promise.all([...open].map((app) => app.close())));

/**
 * Starts the real program from the build in dist/ with an invisible window. It is closed after the test file at the
 * latest.
 *
 *   const app = await startApp({ vault: folder, settings: { language: 'zh' } });
 *   await app.api('setTheme', 'dark'); // as a page would call it
 *   await expect.poll(() => app.events('onThemeChanged')).toEqual(['dark']); // `app.page` is the page itself
 */
export async function startApp(options: AppOptions = {}): Promise<App> {
  const app = await openApp(options);
  open.add(app);
  return app;
}
