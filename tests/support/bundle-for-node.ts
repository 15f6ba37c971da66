import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { build } from 'vite';
import { afterAll } from 'vitest';

import { workerFiles } from '../../scripts/worker-files';

// Inside node_modules, so that the bundle finds the packages that it does not contain.
const bundles = fileURLToPath(
  new URL(`../../node_modules/.cache/test-bundles/${randomUUID()}`, import.meta.url),
);
afterAll(() => rmSync(bundles, { recursive: true, force: true }));

/** Bundles a TypeScript file into one script, for tests that run it in another process. Returns the script's path. */
export async function bundleForNode(entry: string): Promise<string> {
  const outDir = join(bundles, randomUUID());
  await build({
    configFile: false,
    logLevel: 'error',
    plugins: [workerFiles()],
    build: {
      ssr: entry,
      outDir,
      rolldownOptions: { output: { entryFileNames: '[name].mjs' } },
    },
  });
  return join(outDir, basename(entry).replace(/\.ts$/, '.mjs'));
}
