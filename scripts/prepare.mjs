import { requireBrowser } from './prepare/browser.mjs';
import { buildWhenChanged } from './prepare/build.mjs';
import { offerFonts } from './prepare/fonts.mjs';
import { installLibraries } from './prepare/libraries.mjs';
import { requireNode } from './prepare/node-version.mjs';
import { oneAtATime } from './prepare/one-at-a-time.mjs';

requireNode();

/** Installs the libraries, builds the program, finds a browser and fonts. Skips every step that is up to date. */
export async function prepare() {
  await oneAtATime(async () => {
    await installLibraries();
    await buildWhenChanged();
    await requireBrowser();
    await offerFonts();
  });
}
