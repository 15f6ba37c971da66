import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

import { canInstallPackages, installPackages } from './debian.mjs';

/** Installs the missing ones of these programs where that is allowed. Each is given by its package and its command. */
export async function installTools(tools) {
  const missing = Object.keys(tools).filter((name) => !isOnPath(tools[name]));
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
