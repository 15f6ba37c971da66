import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

import { canInstallPackages, installPackages } from './debian.mjs';

/** The programs that the benchmarks compare with or draw on, by the names of their packages. */
const TOOLS = { ripgrep: 'rg', xvfb: 'Xvfb' };

/** Installs what is missing where that is allowed; elsewhere the benchmarks that need it say so. */
export async function installBenchTools() {
  const missing = Object.keys(TOOLS).filter((name) => !isOnPath(TOOLS[name]));
  if (missing.length > 0 && canInstallPackages()) await installPackages(...missing);
}

function isOnPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}
