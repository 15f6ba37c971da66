import { canInstallPackages, installPackages } from './debian.mjs';
import { stop } from './step.mjs';

/** Checks that a browser for the program's windows is installed; installs Chromium where that is allowed. */
export async function requireBrowser() {
  // Built from the program's own sources, so that both look in the same places.
  const { findBrowser } = await import('../../dist/main/find-browser.js');
  if (findBrowser()) return;
  if (canInstallPackages()) await installPackages('chromium');
  if (findBrowser()) return;
  stop('The window needs Chromium, Google Chrome or Microsoft Edge: please install one of them.');
}
