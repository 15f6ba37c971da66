import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

import { build, type Plugin } from 'vite';

const SUFFIX = '?worker-file';

// Inside node_modules, so that a worker finds the packages that it does not contain.
const TEMPORARY = fileURLToPath(new URL('../node_modules/.cache/worker-files', import.meta.url));

/**
 * Vite plugin that lets the main process start a worker thread from a TypeScript file:
 *
 *   import { scriptUrl } from './search-worker?worker-file';
 *   const thread = new Worker(scriptUrl);
 *
 * A build writes the worker as a separate script beside the program; tests run a temporary one.
 */
export function workerFiles(): Plugin {
  return {
    name: 'worker-files',
    enforce: 'pre',
    async load(id) {
      if (!id.endsWith(SUFFIX)) return undefined;
      const source = id.slice(0, -SUFFIX.length);
      const fileName = `${basename(source, '.ts')}.mjs`;
      if (this.environment.mode === 'build') {
        this.emitFile({ type: 'chunk', id: source, fileName });
        return `export const scriptUrl = new URL('./${fileName}', import.meta.url);`;
      }
      const outDir = join(TEMPORARY, randomUUID());
      process.once('exit', () => rmSync(outDir, { recursive: true, force: true }));
      const rolldownOptions = { output: { entryFileNames: fileName } };
      await build({
        configFile: false,
        logLevel: 'error',
        plugins: [workerFiles()],
        build: { ssr: source, outDir, rolldownOptions },
      });
      const { href } = pathToFileURL(join(outDir, fileName));
      return `export const scriptUrl = new URL(${JSON.stringify(href)});`;
    },
  };
}
