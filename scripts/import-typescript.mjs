import { runnerImport } from 'vite';

/** Loads a module of ours that is written in TypeScript, without a build. */
export async function importTypeScript(path) {
  const { module } = await runnerImport(path, { configFile: false, logLevel: 'error' });
  return module;
}
