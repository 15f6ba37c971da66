import { readFileSync } from 'node:fs';

import { failureOf, stop } from './step.mjs';

let listsAreFresh = false;

/** Whether system packages may be installed automatically: only on Debian, and only as root. */
export function canInstallPackages() {
  try {
    return process.getuid?.() === 0 && /^ID="?debian"?$/m.test(readFileSync('/etc/os-release', 'utf8'));
  } catch {
    return false;
  }
}

/** Exits when a package cannot be installed. */
export async function installPackages(...names) {
  const failure = await tryToInstallPackages(...names);
  if (failure) stop(`${failure}\n\nInstalling ${names.join(', ')} failed; the reason stands above.`);
}

/** Returns the reason of a failure. */
export async function tryToInstallPackages(...names) {
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  if (!listsAreFresh) {
    const failure = await failureOf('Reading the package lists of Debian', ['apt-get', 'update'], env);
    if (failure) return failure;
  }
  listsAreFresh = true;
  const install = ['apt-get', 'install', '--yes', '--no-install-recommends', ...names];
  return failureOf(`Installing ${names.join(', ')}`, install, env);
}
