/*
 * Starts the desktop shell with an invisible browser window on a small page, then attaches to that
 * page through remote debugging. One folder holds both the page and the shell's data, so
 * index.html is written before the window is created, and closing the window also deletes the
 * folder.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { type DesktopOptions, startDesktop } from '../../src/platform/desktop';
import { findBrowser } from '../../src/platform/desktop/system';
import { connectToPage } from './connect-to-page';
import { removeFolder } from './remove-folder';

const BRIDGE_SCRIPT = fileURLToPath(new URL('../../dist/bridge/index.js', import.meta.url));

/** Opens a window of the desktop shell without the program: the test's process takes the place of the main process. */
export async function openWindow({
  html = '<p>Hello',
  folder = mkdtempSync(join(tmpdir(), 'marigrove-window-')),
  ...options
}: { html?: string; folder?: string } & Partial<DesktopOptions> = {}) {
  writeFileSync(join(folder, 'index.html'), `<!doctype html>${html}`);
  // The caller's options are spread last and so replace these defaults; index.html and the
  // connection to the page still use the folder parameter.
  const desktop = startDesktop({
    name: 'Test',
    browser: findBrowser() ?? '',
    browserArguments: ['--remote-debugging-port=0'],
    isInvisible: true,
    dataFolder: folder,
    pageFolder: folder,
    bridgeScript: BRIDGE_SCRIPT,
    answer: () => undefined,
    mayTouchDisk: () => true,
    openLink: () => {},
    report: (text, error) => console.error(text, error),
    ...options,
  });
  const window = desktop.createWindow({ width: 1100, height: 750 });
  return {
    desktop,
    window,
    folder,
    page: await connectToPage(folder),
    async close() {
      // The windows close first, so that the folder is not deleted under a running browser.
      await desktop.closeWindows();
      await removeFolder(folder);
    },
  };
}
