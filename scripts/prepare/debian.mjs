import { readFileSync } from 'node:fs';

import { step } from './step.mjs';

let listsAreFresh = false;

/** Whether system packages may be installed automatically: only on Debian, and only as root. */
export function canInstallPackages() {
  try {
    return process.getuid?.() === 0 && /^ID="?debian"?$/m.test(readFileSync('/etc/os-release', 'utf8'));
  } catch {
    return false;
  }
}

export async function installPackages(...names) {
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  if (!listsAreFresh) await step('Reading the package lists of Debian', ['apt-get', 'update'], env);
  listsAreFresh = true;
  const install = ['apt-get', 'install', '--yes', '--no-install-recommends', ...names];
  await step(`Installing ${names.join(', ')}`, install, env);
}
