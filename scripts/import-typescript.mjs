import { join } from 'node:path';

import { runnerImport } from 'vite';

import { root } from './project.mjs';

/** Imports a TypeScript module of this project without a build. */
export async function importTypeScript(path) {
  const load = (file, plugins) => runnerImport(file, { configFile: false, logLevel: 'error', plugins });
  const { workerFiles } = (await load(join(root, 'scripts/worker-files.ts'))).module;
  return (await load(path, [workerFiles()])).module;
}
