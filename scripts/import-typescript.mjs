import { join } from 'node:path';

import { runnerImport } from 'vite';

import { root } from './project.mjs';

// Vite would set it to "development", and the program inherits it: it would print its debug log into the terminal.
process.env.NODE_ENV ??= 'production';

/** Imports a TypeScript module of this project without a build. */
export async function importTypeScript(path) {
  const load = (file, plugins) => runnerImport(file, { configFile: false, logLevel: 'error', plugins });
  const { workerFiles } = (await load(join(root, 'scripts/worker-files.ts'))).module;
  return (await load(path, [workerFiles()])).module;
}
