/*
 * Builds the program in three environments, each into its own folder below the build folder: the
 * page for a browser, the main process as ES modules for Node, and the bridge as one
 * self-contained script.
 */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

import { workerFiles } from './scripts/worker-files.ts';

/**
 * Resolves against the folder of this config, so the build does not depend on where it is started.
 */
const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));
/**
 * The main process loads these packages at run time; noExternal puts its other imports into the
 * bundle.
 */
const external = Object.keys(JSON.parse(readFileSync(at('package.json'), 'utf8')).dependencies);
/** The name of the folder, inside of which the parts of the program find one another. */
const built = process.env.MARIGROVE_BUILD_FOLDER ?? 'dist';
/**
 * Entries keep a fixed name so that they can be found by path, while chunks carry a hash.
 */
const output = { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' };

export default defineConfig({
  root: at('src/renderer'),
  plugins: [react(), tailwindcss(), workerFiles()],
  logLevel: 'warn',
  build: { emptyOutDir: true, reportCompressedSize: false, chunkSizeWarningLimit: 4000 },
  builder: {}, // a plain `vite build` builds every environment
  environments: {
    client: { build: { outDir: at(`${built}/renderer`), target: 'chrome120' } },
    main: {
      consumer: 'server',
      resolve: { noExternal: true, external },
      build: {
        outDir: at(`${built}/main`),
        copyPublicDir: false,
        target: 'node20',
        ssr: true,
        minify: false,
        sourcemap: true,
        rolldownOptions: {
          input: {
            index: at('src/main/index.ts'),
            'find-browser': at('src/platform/desktop/system/find-browser.ts'), // for scripts/
          },
          output: { ...output, format: 'esm' },
        },
      },
    },
    bridge: {
      consumer: 'client',
      build: {
        outDir: at(`${built}/bridge`),
        copyPublicDir: false,
        target: 'chrome120',
        rolldownOptions: {
          input: { index: at('src/bridge/index.ts') },
          output: { ...output, format: 'iife' },
        },
      },
    },
  },
});
