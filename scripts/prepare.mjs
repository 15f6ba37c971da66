import { requireBrowser } from './prepare/browser.mjs';
import { buildWhenChanged } from './prepare/build.mjs';
import { installLibraries } from './prepare/libraries.mjs';
import { oneAtATime } from './prepare/one-at-a-time.mjs';

/** Brings a fresh clone, or one that has changed, to where the program can start. Does nothing twice. */
export async function prepare() {
  await oneAtATime(async () => {
    await installLibraries();
    await buildWhenChanged();
    await requireBrowser();
  });
}
